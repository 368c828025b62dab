/*
 * Holds the fixed words of an e-book's navigation for each language and picks the set that fits a
 * language tag, with English for a language the table lacks.
 */
import { type LanguageCode, languageBase } from '../../shared/book/languages'
import { keyOf } from '../../shared/values'

interface EbookLabels {
  contents: string
  titlePage: string
  start: string
}

/**
 * Typed by `LanguageCode`, so a new code does not compile until its words are added here.
 */
const LABELS: Record<LanguageCode, EbookLabels> = {
  en: { contents: 'Contents', titlePage: 'Title Page', start: 'Start of Content' },
  es: { contents: 'Índice', titlePage: 'Portada', start: 'Inicio del texto' },
  fr: { contents: 'Table des matières', titlePage: 'Page de titre', start: 'Début du texte' },
  de: { contents: 'Inhalt', titlePage: 'Titelseite', start: 'Textbeginn' },
  it: { contents: 'Indice', titlePage: 'Frontespizio', start: 'Inizio del testo' },
  pt: { contents: 'Sumário', titlePage: 'Folha de rosto', start: 'Início do texto' },
  nl: { contents: 'Inhoud', titlePage: 'Titelpagina', start: 'Begin van de tekst' },
  he: { contents: 'תוכן העניינים', titlePage: 'שער', start: 'תחילת הטקסט' },
  ja: { contents: '目次', titlePage: '扉', start: '本文' },
}

/** What a reader's Go To menu calls these places. */
export function ebookLabels(language: string): EbookLabels {
  // The lookup goes by the base of the tag, and the fallback means that callers get a full set for
  // any string.
  return LABELS[keyOf(LABELS, languageBase(language)) ?? 'en']
}
