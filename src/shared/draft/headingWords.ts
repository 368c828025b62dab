// The words that head the pages of a book, in the languages of most drafts. Each list is the source of a pattern that
// ignores case.

/** "\b" knows only English letters. */
export const WORD_END = String.raw`(?![\p{L}\p{N}])`

export const FOREIGN_CHAPTER =
  'kapitel|chapitre|cap[ií]tulo|capitolo|hoofdstuk|kapitlet|kapittel|luku|rozdział|kapitola|fejezet|bölüm|κεφάλαιο|глава|розділ|פרק|الفصل|[章話话장]'
/** Numbered, as are those of parts. Any other word that comes again with a rising number counts as one too. */
export const CHAPTER = `chapter|chap|ch|${FOREIGN_CHAPTER}`
export const FOREIGN_PART =
  'teil|buch|partie|livre|parte|libro|deel|część|część|часть|частина|книга|חלק|الجزء|[部巻卷부]'
export const PART = `part|book|volume|band|tome|${FOREIGN_PART}`

export const PROLOGUE = 'prolog(?:ue)?|pr[oó]logo|proloog|пролог|プロローグ|序章|פרולוג'
const EPILOGUE = 'epilog(?:ue)?|ep[ií]logo|épilogue|epiloog|эпилог|епілог|エピローグ|終章|אפילוג'
/** The story's own, which may have a name as chapters do. */
export const FRAME = `${PROLOGUE}|${EPILOGUE}`

export const INTRODUCTION = 'introduction|einleitung|introducción|introduzione'
/** A book has one of each of these. */
export const OPENING = `${PROLOGUE}|${INTRODUCTION}|preface|foreword|vorwort|préface|avant-propos|prefacio|prefazione|voorwoord|förord|önsöz|предисловие|הקדמה|はじめに|まえがき|前言`
export const CLOSING = `${EPILOGUE}|afterword|conclusion|postscript|nachwort|nawoord|efterord|posłowie|son ?söz|послесловие|おわりに|あとがき|后记|後記`
export const THANKS =
  'acknowledge?ments|danksagung|remerciements|agradecimientos|agradecimentos|ringraziamenti|dankwoord|podziękowania|благодарности|teşekkür(?:ler)?|תודות|謝辞'
export const AUTHOR =
  "about the author|author[’']s note|über (?:den autor|die autorin)|à propos de l[’']aut(?:eur|rice|eure)|sobre (?:el|la|o|a) autora?|l[’']aut(?:ore|rice)|over de (?:auteur|schrijver|schrijfster)|об авторе|от автора|על המחבר(?:ת)?|著者について"

/** What stands below a title, as in "Roman" and "Ein Ostsee-Krimi". */
export const KIND =
  'romane?|romaner|krimi|thriller|novellen?|noveller|erzählung(?:en)?|geschichten|gedichten?|nouvelles|récits?|poèmes|novela|cuentos|relatos|poemas|romanzo|racconti|poesie|contos|verhalen|dikter|powieść|opowiadania|wiersze|роман|повесть|рассказы|стихи'
export const ARTICLE = 'der|die|das|eine?|les?|la|une?|el|los|las|una|il|gli|uma?|het|een|en|et'
/** Before the name of somebody to whom a book is dedicated. “À marée basse” is the beginning of a poem. */
export const FOR = 'für|pour|à m(?:a|on|es)|para|a mis?|voor|aan|dla|для'

export const CONTENTS =
  '(?:table of )?contents|inhalt(?:sverzeichnis)?|table des matières|sommaire|índice|contenidos?|indice|sommario|sumário|inhoud(?:sopgave)?|spis treści|obsah|innehåll|indhold|innhold|sisällys|tartalom|[iİ]ç[iİ]ndek[iİ]ler|содержание|оглавление|зміст|תוכן(?: העניינים)?|目次|目录|目錄'
