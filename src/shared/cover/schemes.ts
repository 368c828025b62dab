// The colour schemes that a cover starts in, and the move of a design from one to another.

import { compact } from '../values'
import type { CoverDesign, CoverLayer, TextSource } from './design'

export interface Palette {
  background: string
  /** Titles, the author and rules. */
  ink: string
  /** Second lines, ornaments and borders. */
  accent: string
  /** Paragraphs. */
  text: string
}

const ROLES = ['background', 'ink', 'accent', 'text'] as const
const SOURCE_ROLES: Partial<Record<TextSource, keyof Palette>> = { title: 'ink', description: 'text', bio: 'text' }

export const COVER_SCHEMES = [
  {
    id: 'parchment',
    label: 'Parchment',
    note: 'A warm, light page: dark ink, a brick accent.',
    palette: { background: '#f3e9d6', ink: '#2b2118', accent: '#8b3a2f', text: '#3a2e24' },
  },
  {
    id: 'midnight',
    label: 'Midnight',
    note: 'A deep slate blue: cream ink, old gold.',
    palette: { background: '#1f2a38', ink: '#f2ebdd', accent: '#d4a24c', text: '#e3dccb' },
  },
  {
    id: 'sage',
    label: 'Sage',
    note: 'A soft green mid-tone: near-black ink, a cream accent.',
    palette: { background: '#6f8a77', ink: '#141a16', accent: '#f5efe2', text: '#1c241e' },
  },
] as const

export const DEFAULT_SCHEME = 'parchment'

export function schemeFor(id: string | undefined): Palette {
  return (COVER_SCHEMES.find((scheme) => scheme.id === id) ?? COVER_SCHEMES[0]).palette
}

function colorsOf({ background, backColor, layers }: CoverDesign): string[] {
  const own = layers.flatMap((layer) =>
    layer.kind === 'image' ? [] : [layer.color, layer.kind === 'border' ? layer.double?.color : undefined],
  )
  return [background, backColor, ...own].flatMap((color) => color?.toLowerCase() ?? [])
}

/** The scheme that the design names while any of its colours is left, else the one most used. */
export function schemeOfDesign(design: CoverDesign): string | null {
  const colors = colorsOf(design)
  const used = COVER_SCHEMES.map(({ id, palette }) => {
    const own: string[] = Object.values(palette)
    return { id, count: colors.filter((color) => own.includes(color)).length }
  }).filter(({ count }) => count > 0)
  return (used.find(({ id }) => id === design.scheme) ?? used.sort((a, b) => b.count - a.count)[0])?.id ?? null
}

function recoloured(layer: CoverLayer, map: (color: string) => string): CoverLayer {
  return layer.kind === 'image' || !layer.color || layer.color === 'auto'
    ? layer
    : { ...layer, color: map(layer.color) }
}

/** For a design in colours of its own: each takes the role of the words that have it. */
function recolourToScheme(design: CoverDesign, scheme: string): CoverDesign {
  const palette = schemeFor(scheme)
  const boxes = design.layers.filter((layer) => layer.kind === 'text')
  const byRole = (color: string) => {
    const roles = boxes
      .filter((box) => box.color.toLowerCase() === color.toLowerCase())
      .map((box) => SOURCE_ROLES[box.source])
    if (roles.includes('ink')) return palette.ink
    return roles.length && roles.every((role) => role === 'text') ? palette.text : palette.accent
  }
  const layers = design.layers.map((layer) => {
    if (layer.kind === 'fade') return recoloured(layer, () => palette.background)
    if (layer.kind !== 'border' || !layer.double?.color) return recoloured(layer, byRole)
    return { ...layer, color: byRole(layer.color), double: { ...layer.double, color: byRole(layer.double.color) } }
  })
  return compact({ ...design, backColor: undefined, scheme, background: palette.background, layers })
}

/** Swaps the colours of the design's scheme for the new one's. What the author coloured herself stays. */
export function changeScheme(design: CoverDesign, scheme: string): CoverDesign {
  const own = schemeOfDesign(design)
  if (!own) return recolourToScheme(design, scheme)
  const [from, to] = [schemeFor(own), schemeFor(scheme)]
  const swapped = (color: string) => {
    const role = ROLES.find((role) => from[role] === color.toLowerCase())
    return role ? to[role] : color
  }
  return compact({
    ...design,
    scheme,
    background: design.background.toLowerCase() === from.background ? to.background : design.background,
    backColor: design.backColor && swapped(design.backColor),
    layers: design.layers.map((layer) => recoloured(layer, swapped)),
  })
}
