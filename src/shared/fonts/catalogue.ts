// The fonts that come with the application, so that a book looks the same on every computer.
// Each is the package @fontsource/<slug>, from which the build copies the faces named here.

export type FontSubset = 'latin' | 'latin-ext' | 'vietnamese' | 'greek' | 'greek-ext' | 'cyrillic' | 'hebrew'

export interface Face {
  weight: number
  style: 'normal' | 'italic'
}

export interface BundledFont {
  family: string
  slug: string
  kind: 'serif' | 'sans' | 'display' | 'mono'
  /** The font list that stands in while the family loads, or where it cannot. */
  fallback: string
  note: string
  faces: readonly Face[]
  script?: 'hebrew'
  subsets: readonly FontSubset[]
}

const LATIN: readonly FontSubset[] = ['latin', 'latin-ext']
// Names such as Nguyễn stand in many books, and would have some of their letters from another font.
const VIETNAMESE: readonly FontSubset[] = ['vietnamese', ...LATIN]
const HEBREW: readonly FontSubset[] = ['hebrew', ...LATIN]
// Only of the fonts that stand in for the others (`standIns`): more rules would slow the window's start.
const GREEK_AND_CYRILLIC: readonly FontSubset[] = ['cyrillic', 'greek', 'greek-ext', ...VIETNAMESE]

const ALL_FOUR: Face[] = [
  { weight: 400, style: 'normal' },
  { weight: 400, style: 'italic' },
  { weight: 700, style: 'normal' },
  { weight: 700, style: 'italic' },
]
const UPRIGHT = ALL_FOUR.filter((face) => face.style === 'normal')
const REGULAR = UPRIGHT.filter((face) => face.weight === 400)

const GEORGIA = 'Georgia, serif'
const GARAMOND = 'Garamond, Georgia, serif'
const HELVETICA = 'Helvetica, Arial, sans-serif'
const FUTURA = 'Futura, Helvetica, Arial, sans-serif'
const NARROW = "'Arial Narrow', Arial, sans-serif"
const COURIER = "'Courier New', Courier, monospace"
const MENLO = 'Menlo, Consolas, monospace'
const DAVID = "David, 'Times New Roman', serif"
const ARIAL_HEBREW = "'Arial Hebrew', Arial, sans-serif"

function font(
  family: string,
  kind: BundledFont['kind'],
  fallback: string,
  note: string,
  faces = ALL_FOUR,
  subsets = VIETNAMESE,
): BundledFont {
  return { family, slug: family.toLowerCase().replaceAll(' ', '-'), kind, fallback, note, faces, subsets }
}

function hebrew(
  family: string,
  kind: BundledFont['kind'],
  fallback: string,
  note: string,
  faces = UPRIGHT,
): BundledFont {
  return { ...font(family, kind, fallback, note, faces, HEBREW), script: 'hebrew' }
}

export const BUNDLED_FONTS: readonly BundledFont[] = [
  font(
    'EB Garamond',
    'serif',
    GARAMOND,
    'The classic book face: literary fiction, memoir',
    ALL_FOUR,
    GREEK_AND_CYRILLIC,
  ),
  font('Crimson Pro', 'serif', GEORGIA, 'Caslon-like, very readable at book sizes'),
  font('Crimson Text', 'serif', GEORGIA, 'The earlier cut of Crimson'),
  font('Lora', 'serif', GEORGIA, 'Contemporary, warm'),
  font('Libre Baskerville', 'serif', 'Baskerville, Georgia, serif', 'Baskerville; sets a little wide', ALL_FOUR, LATIN),
  font('Spectral', 'serif', GEORGIA, 'Modern and dense; reads fast (thrillers)'),
  font('Vollkorn', 'serif', GEORGIA, 'Humanist warmth (memoir)'),
  font('Source Serif 4', 'serif', GEORGIA, 'Made for technical and reference text'),
  font('PT Serif', 'serif', GEORGIA, 'Sturdy, economical', ALL_FOUR, LATIN),
  font('Alegreya', 'serif', GEORGIA, 'Lively, made for long reading'),
  font('Cormorant Garamond', 'serif', GARAMOND, 'Elegant; better for titles than dense text'),
  font('Inter', 'sans', HELVETICA, 'Very clean'),
  font('Source Sans 3', 'sans', HELVETICA, 'Pairs with Source Serif', ALL_FOUR, GREEK_AND_CYRILLIC),
  font('Mulish', 'sans', HELVETICA, 'Soft, friendly'),
  font('Work Sans', 'sans', HELVETICA, 'Open, easy-going'),
  font('IBM Plex Sans', 'sans', HELVETICA, 'Made for technical writing'),
  font('Archivo', 'sans', HELVETICA, 'Strong headers'),
  font('Poppins', 'display', FUTURA, 'Geometric, like Futura', ALL_FOUR, LATIN),
  font('Montserrat', 'display', HELVETICA, 'Geometric, like Gotham'),
  font('Josefin Sans', 'display', FUTURA, 'Stylish, with personality'),
  font('Oswald', 'display', NARROW, 'Condensed and punchy: chapter numbers', UPRIGHT),
  font('Archivo Narrow', 'display', NARROW, 'Condensed'),
  font('Courier Prime', 'mono', COURIER, 'A clean typewriter: letters, case files', ALL_FOUR, LATIN),
  font('Special Elite', 'mono', COURIER, 'A worn, vintage typewriter', REGULAR, LATIN),
  font('JetBrains Mono', 'mono', MENLO, 'Code; texts and emails'),
  font('IBM Plex Mono', 'mono', MENLO, 'Code; texts and emails'),
  font('Fira Code', 'mono', MENLO, 'Code', UPRIGHT, LATIN),
  font('Source Code Pro', 'mono', MENLO, 'Code'),
  hebrew('Frank Ruhl Libre', 'serif', DAVID, 'The classic Hebrew book face (Frank-Rühl): prayer books, Tanakh'),
  hebrew('David Libre', 'serif', DAVID, 'David: the other standard Hebrew text face, lighter'),
  hebrew('Noto Serif Hebrew', 'serif', DAVID, 'Even, modern serif; pairs with Noto'),
  hebrew('Noto Sans Hebrew', 'sans', ARIAL_HEBREW, 'Clean sans: headings, transliteration, instructions'),
  hebrew('Heebo', 'sans', ARIAL_HEBREW, 'Roboto’s Hebrew companion: headers, captions'),
  hebrew('Assistant', 'sans', ARIAL_HEBREW, 'Friendly sans (Source Sans’s Hebrew)'),
  hebrew('Rubik', 'sans', ARIAL_HEBREW, 'Rounded sans with a true italic; strong titles', ALL_FOUR),
]

/** Has Georgia's metrics, and is used under that name where Georgia is not installed. No list offers it. */
export const GEORGIA_STAND_IN = font('Gelasio', 'serif', GEORGIA, '')

/** For the arrows, stars and ornaments that no other font has. No list offers it. */
export const SIGNS = font('DejaVu Sans', 'sans', HELVETICA, '', REGULAR, ['latin'])
