/*
 * Tries the guess at a text's language on short samples, then the two decisions that rest on its
 * words and letters: by which language's rules words are divided, and which letters beyond plain
 * Latin a font must have. The same samples serve all three, so a change to one of them can shift
 * the shares that another test depends on.
 */
import { expect, test } from 'vitest'
import { languageOf, languageToDivide, lettersOf } from './languageOf'

/**
 * The samples told by common words need at least 25 words, with more than 12 per cent of them in
 * the list of their language. Japanese and Hebrew are told by script beforehand, so a single
 * sentence will do. `Nell` does not disturb the Hebrew: 17 of its 21 letters are Hebrew, and more
 * than half is enough.
 */
const TEXTS = {
  en: 'The boat came in late that night, and the harbour master was not there. She tied it up herself, with the old rope, and went up to the house to wait for him.',
  es: 'El barco llegó tarde aquella noche y el capitán del puerto no estaba. Ella lo amarró con la vieja cuerda y subió a la casa, donde se sentó a esperar por las noticias de su hermano.',
  fr: 'Le bateau arriva tard cette nuit-là et le capitaine du port n’était pas là. Elle l’amarra avec la vieille corde, puis elle monta dans la maison pour attendre les nouvelles de son frère, qui ne vint pas.',
  de: 'Das Boot kam spät in dieser Nacht, und der Hafenmeister war nicht da. Sie machte es mit dem alten Seil fest und ging zu dem Haus hinauf, um auf ihn zu warten, aber er kam die ganze Nacht nicht.',
  it: 'La barca arrivò tardi quella notte e il capitano del porto non era là. Lei la legò con una vecchia corda, poi salì alla casa per aspettare le notizie di suo fratello, che non si vide per tutta la notte.',
  pt: 'O barco chegou tarde naquela noite e o capitão do porto não estava. Ela amarrou-o com uma corda velha e subiu para a casa, onde se sentou à espera do irmão, que não veio em toda a noite.',
  nl: 'De boot kwam die nacht laat aan en de havenmeester was er niet. Ze maakte hem vast met het oude touw en liep naar het huis om op hem te wachten, maar hij kwam de hele nacht niet.',
  pl: 'Łódź przypłynęła późno tej nocy, a kapitana portu nie było. Przywiązała ją sama starą liną i poszła do domu, żeby na niego poczekać, ale on nie przyszedł przez całą noc i nikt nie wiedział dlaczego.',
  tr: 'Tekne o gece çok geç geldi ve liman müdürü orada yoktu. Onu eski bir iple kendisi bağladı, sonra beklemek için eve çıktı, ama kardeşi o gece gelmedi ve bu kadar geç olması ona garip geldi.',
  vi: 'Chiếc thuyền về muộn đêm ấy và người coi cảng không có ở đó. Cô tự buộc thuyền bằng sợi dây cũ rồi đi lên nhà để đợi anh, nhưng anh không về suốt đêm.',
  ja: '船はその夜おそく着いたが、港には誰もいなかった。',
  he: 'הסירה של Nell הגיעה מאוחר.',
}

test.each(Object.entries(TEXTS))('the language of a manuscript: %s', (language, text) => {
  expect(languageOf(text)).toBe(language)
})

// The Swedish text has 33 words and none of the English list, so it counts as foreign. Its best
// match is 3 words, 9 per cent, which is too little to name a language and gives `und`. Two Polish
// words are too few to overrule `en`, and `sv` has no word list to be checked against, so it
// stands even over English text.
test.each([
  ['en', TEXTS.en, 'en'],
  ['en-GB', TEXTS.en, 'en-GB'],
  ['en', TEXTS.pl, 'pl'],
  ['en', 'Båten kom in sent den natten, och hamnkaptenen var inte där. '.repeat(3), 'und'],
  ['en', 'Łódź przypłynęła', 'en'],
  ['sv', TEXTS.en, 'sv'],
])('the words of a book in “%s” are divided as those of %s', (stated, text, language) => {
  expect(languageToDivide(text, stated)).toBe(language)
})

// Polish needs nothing extra. In the last case 6 of 135 letters are Greek, just under the 5 per
// cent, 6.75 letters, that a script must exceed.
test.each([
  [TEXTS.pl, undefined],
  [TEXTS.he, ['hebrew']],
  ['Chiếc thuyền về muộn đêm ấy', ['vietnamese']],
  ['Лодка пришла поздно', ['cyrillic']],
  [`${TEXTS.en} Nguyễn said “νόστος”.`, undefined],
])('the letters that %s needs', (text, letters) => {
  expect(lettersOf(text)).toEqual(letters)
})
