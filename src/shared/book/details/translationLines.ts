// The lines that credit a translation, in the language of the book.

import { keyOf } from '../../values'
import { type LanguageCode, languageBase } from '../languages'
import type { BookMeta } from './details'

/**
 * Every field may be missing, so the functions below supply an empty string or fall back on other
 * wording.
 */
type Translation = Partial<Pick<BookMeta, 'language' | 'translator' | 'originalLanguage' | 'originalTitle'>>

/** What stands before the translator's name, with and without the original language, and before the original title. */
const WORDING: Record<LanguageCode, { byFrom(from: string): string; by: string; original: string }> = {
  en: { byFrom: (from) => `Translated from the ${from} by `, by: 'Translated by ', original: 'Original title: ' },
  es: { byFrom: (from) => `Traducción del ${from} de `, by: 'Traducción de ', original: 'Título original: ' },
  fr: { byFrom: (from) => `Traduit ${from} par `, by: 'Traduit par ', original: 'Titre original : ' },
  de: { byFrom: (from) => `Aus dem ${from} von `, by: 'Übersetzt von ', original: 'Originaltitel: ' },
  it: { byFrom: (from) => `Traduzione ${from} di `, by: 'Traduzione di ', original: 'Titolo originale: ' },
  pt: { byFrom: (from) => `Tradução ${from} de `, by: 'Tradução de ', original: 'Título original: ' },
  nl: { byFrom: (from) => `Vertaald uit ${from} door `, by: 'Vertaald door ', original: 'Oorspronkelijke titel: ' },
  he: { byFrom: (from) => `מ${from}: `, by: 'תרגום: ', original: 'שם המקור: ' },
  ja: { byFrom: (from) => `${from}からの翻訳：`, by: '翻訳：', original: '原題：' },
}

/** By the book's language, each original language in the form that `byFrom` needs. */
const TRANSLATED_FROM: Record<LanguageCode, Record<LanguageCode, string>> = {
  en: {
    en: 'English',
    es: 'Spanish',
    fr: 'French',
    de: 'German',
    it: 'Italian',
    pt: 'Portuguese',
    nl: 'Dutch',
    he: 'Hebrew',
    ja: 'Japanese',
  },
  es: {
    en: 'inglés',
    es: 'español',
    fr: 'francés',
    de: 'alemán',
    it: 'italiano',
    pt: 'portugués',
    nl: 'neerlandés',
    he: 'hebreo',
    ja: 'japonés',
  },
  fr: {
    en: 'de l’anglais',
    es: 'de l’espagnol',
    fr: 'du français',
    de: 'de l’allemand',
    it: 'de l’italien',
    pt: 'du portugais',
    nl: 'du néerlandais',
    he: 'de l’hébreu',
    ja: 'du japonais',
  },
  de: {
    en: 'Englischen',
    es: 'Spanischen',
    fr: 'Französischen',
    de: 'Deutschen',
    it: 'Italienischen',
    pt: 'Portugiesischen',
    nl: 'Niederländischen',
    he: 'Hebräischen',
    ja: 'Japanischen',
  },
  it: {
    en: 'dall’inglese',
    es: 'dallo spagnolo',
    fr: 'dal francese',
    de: 'dal tedesco',
    it: 'dall’italiano',
    pt: 'dal portoghese',
    nl: 'dall’olandese',
    he: 'dall’ebraico',
    ja: 'dal giapponese',
  },
  pt: {
    en: 'do inglês',
    es: 'do espanhol',
    fr: 'do francês',
    de: 'do alemão',
    it: 'do italiano',
    pt: 'do português',
    nl: 'do neerlandês',
    he: 'do hebraico',
    ja: 'do japonês',
  },
  nl: {
    en: 'het Engels',
    es: 'het Spaans',
    fr: 'het Frans',
    de: 'het Duits',
    it: 'het Italiaans',
    pt: 'het Portugees',
    nl: 'het Nederlands',
    he: 'het Hebreeuws',
    ja: 'het Japans',
  },
  he: {
    en: 'אנגלית',
    es: 'ספרדית',
    fr: 'צרפתית',
    de: 'גרמנית',
    it: 'איטלקית',
    pt: 'פורטוגזית',
    nl: 'הולנדית',
    he: 'עברית',
    ja: 'יפנית',
  },
  ja: {
    en: '英語',
    es: 'スペイン語',
    fr: 'フランス語',
    de: 'ドイツ語',
    it: 'イタリア語',
    pt: 'ポルトガル語',
    nl: 'オランダ語',
    he: 'ヘブライ語',
    ja: '日本語',
  },
}

/**
 * Narrows a free language tag to a code that has wording here: “pt-BR” is looked up as “pt”.
 * Callers must handle undefined, which stands for a missing tag as well as for a language outside
 * the tables.
 */
function known(language: string | undefined): LanguageCode | undefined {
  return keyOf(WORDING, languageBase(language))
}

/**
 * For a French book translated from “en” by “Ann Lee” this gives “Traduit de l’anglais par Ann
 * Lee”. If the original language is missing or not in the tables, the shorter “Traduit par Ann
 * Lee” is used.
 */
export function translatedByLine({ translator = '', language, originalLanguage }: Translation): string {
  // Without a name there is no credit, even when the original language is filled in.
  if (!translator.trim()) return ''
  // An unknown book language falls back to English wording, but an unknown original language must
  // stay undefined: a fallback there would credit the translation to the wrong language.
  const own = known(language) ?? 'en'
  const original = known(originalLanguage)
  const { byFrom, by } = WORDING[own]
  // The outer key is the book's language and the inner one the original's; swapped, the name would
  // come out in the wrong language. The parentheses are needed because `+` binds tighter than the
  // conditional, and without them the translator's name would be added to the short form only.
  return (original ? byFrom(TRANSLATED_FROM[own][original]) : by) + translator.trim()
}

/**
 * Depends only on the title and the book's language, so it can appear when no translator is named.
 */
export function originalTitleLine({ originalTitle = '', language }: Translation): string {
  // A blank title trims to an empty string, which `&&` hands back as the result, so the label
  // never stands alone. The wording ends in its own space or full-width colon, so nothing is put
  // between it and the title.
  return originalTitle.trim() && WORDING[known(language) ?? 'en'].original + originalTitle.trim()
}

/**
 * Either value may be empty independently of the other.
 */
export function translationFieldValues(meta: Translation): { translation: string; original: string } {
  return { translation: translatedByLine(meta), original: originalTitleLine(meta) }
}
