/*
 * Turns an unknown stored value into a cover design that the rest of the program can rely on, or
 * into null. The layers are cleaned first, since the old fade switch, the order of the stack and
 * the list of hidden ids depend on which of them survive. The remaining fields are then read one
 * by one, and `compact` leaves out those without a value.
 */
import { cleanId } from '../bookStyle/styleValues'
import { cleanCustom, PRINT_TARGETS } from '../print/targets'
import { asList, asText, compact, hexColor, isRecord, oneOf } from '../values'
import { between, cleanLayer, panelOf } from './cleanLayer'
import { BOUND_SIDES, type CoverDesign, type CoverLayer } from './design'
import { newId, withFade } from './layers'

export const MAX_LAYERS = 60
const MAX_BACK_HIDDEN = 50
const MAX_TEMPLATE = 310

/** Null when the value is no design at all. Else a bad layer is dropped and a bad field takes its default. */
export function cleanDesign(value: unknown): CoverDesign | null {
  if (!isRecord(value) || !Array.isArray(value.layers)) return null
  let layers = cleanLayers(value.layers)
  // In older files the fade was a switch of the whole design.
  if (value.fade === true && !layers.some((layer) => layer.kind === 'fade')) layers = withFade(layers)
  // Comes after the fade is added, so that the whole-sheet picture ends up beneath that too.
  layers = wholeFirst(layers)

  // Taken from the finished layers, so `backHidden` can't name one that was dropped.
  const ids = layers.map((layer) => layer.id)
  const backHidden = asList(value.backHidden).flatMap((id) => oneOf(ids, id) ?? [])
  return compact({
    version: 1,
    background: hexColor(value.background) ?? '#1f2a44',
    backColor: hexColor(value.backColor),
    backHidden: backHidden.length ? backHidden.slice(0, MAX_BACK_HIDDEN) : undefined,
    paper: value.paper === 'cream' ? 'cream' : 'white',
    pages: cleanPages(value.pages),
    bound: oneOf(BOUND_SIDES, value.bound),
    target: oneOf(PRINT_TARGETS, value.target),
    custom: value.custom ? cleanCustom(value.custom) : undefined,
    template: cleanTemplate(asText(value.template)),
    scheme: cleanId(value.scheme) || undefined,
    layers,
  })
}

export const MIN_COVER_PAGES = 24
const MAX_COVER_PAGES = 828

export function cleanPages(value: unknown): number {
  // Limited first, then rounded: 23.6 becomes 24.
  return Math.round(between(value, MIN_COVER_PAGES, MAX_COVER_PAGES, 200))
}

function cleanLayers(entries: unknown[]): CoverLayer[] {
  const met = new Set<string>()
  return entries.slice(0, MAX_LAYERS).flatMap((entry) => {
    if (!isRecord(entry) || !panelOf(entry)) return []
    const own = cleanId(entry.id)
    // A missing or repeated id gets a new one, because ids must tell the layers of a design apart.
    const id = own && !met.has(own) ? own : newId()
    met.add(id)
    return cleanLayer(entry, id) ?? []
  })
}

/** One picture at most lies on the whole sheet, beneath everything else. */
export function wholeFirst(layers: CoverLayer[]): CoverLayer[] {
  const whole = layers.find((layer) => layer.panel === 'whole')
  // Further whole-sheet pictures are dropped; the rest keep their order.
  return whole ? [whole, ...layers.filter((layer) => layer.panel !== 'whole')] : layers
}

function cleanTemplate(name: string): string | undefined {
  return name.trim() && name.length <= MAX_TEMPLATE && !/[\0-\x1f\x7f]/.test(name) ? name : undefined
}
