// Reads a stored design of whatever age, and makes new ones.
import { isObject } from '../records/common.ts'
import type { Fill } from '../slides/types.ts'
import type { DesignSizePreset } from './sizes.ts'
import { type DesignText, normalizeContent, parsePlainText } from './text.ts'
import type {
  DesignBody,
  DesignElement,
  DesignLayer,
  DesignMaster,
  DesignPage,
  DesignSwatch,
  Sides,
  StyleRecord,
  StyleSheet,
} from './types.ts'

export const BASE_LAYER_ID = 'base'
export const BASE_LAYER: DesignLayer = { id: BASE_LAYER_ID, name: 'Layer 1', visible: true, locked: false }

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)
const isFill = (value: unknown): value is Fill => isObject(value) && 'type' in value
const white = (): Fill => ({ type: 'solid', color: '#ffffff' })
const fields = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {})
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
const hundredths = (value: number) => Math.round(value * 100) / 100

const elementsOf = (value: unknown): DesignElement[] => list(value) as DesignElement[]

/** Ids for those that have none: counted on until they are free. */
function idMaker(prefix: string, given: readonly unknown[]): (raw: Record<string, unknown>) => string {
  const taken = new Set(given.map((one) => textOf(fields(one).id)))
  const used = new Set<string>()
  let count = 0
  return ({ id }) => {
    let own = textOf(id)
    while (!own || used.has(own)) {
      do count++
      while (taken.has(`${prefix}${count}`))
      own = `${prefix}${count}`
    }
    used.add(own)
    return own
  }
}

const sizeOf = (value: unknown): number => Math.min(10_000, Math.max(16, isNumber(value) ? Math.round(value) : 1080))

function readPages(raw: unknown, background: Fill, elements: DesignElement[]): DesignPage[] {
  const given = list(raw)
  const idOf = idMaker('pg-', given)
  const pages = given.map(fields).map((page): DesignPage => {
    const { masterId } = page
    return {
      id: idOf(page),
      background: isFill(page.background) ? page.background : background,
      elements: elementsOf(page.elements),
      ...((masterId === null || typeof masterId === 'string') && { masterId }),
    }
  })
  return pages.length ? pages : [{ id: 'pg-1', background, elements }]
}

function readMasters(raw: unknown): DesignMaster[] {
  const given = list(raw)
  const idOf = idMaker('master-', given)
  return given.map(fields).map((master, index) => {
    const { background, side } = master
    return {
      id: idOf(master),
      name: textOf(master.name) || `Master ${String.fromCharCode(65 + index)}`,
      ...(isFill(background) && { background }),
      elements: elementsOf(master.elements),
      ...((side === 'left' || side === 'right') && { side }),
    }
  })
}

function readLayers(raw: unknown): DesignLayer[] {
  const given = list(raw)
  const idOf = idMaker('layer-', given)
  return given.map(fields).map((layer, index) => ({
    id: idOf(layer),
    name: textOf(layer.name) || `Layer ${index + 1}`,
    visible: layer.visible !== false,
    locked: layer.locked === true,
  }))
}

function readSwatches(raw: unknown): DesignSwatch[] {
  return list(raw)
    .map(fields)
    .filter(({ id, color }) => textOf(id) && textOf(color))
    .map(({ id, name, color, spot, locked }, index) => {
      const inkName = textOf(fields(spot).inkName)
      const own = { id: textOf(id), name: textOf(name) || `Colour ${index + 1}`, color: textOf(color) }
      return { ...own, ...(inkName && { spot: { inkName } }), ...(locked === true && { locked: true }) }
    })
}

function readStyles(raw: unknown): StyleSheet | null {
  const { paragraph, character, blockMap } = fields(raw)
  const named = (value: unknown) => list(value).filter((style): style is StyleRecord => isObject(style) && !!textOf(style.id))
  const kept = named(paragraph)
  if (!kept.length) return null
  return { paragraph: kept, ...(Array.isArray(character) && { character: named(character) }), ...(isObject(blockMap) && { blockMap }) }
}

function readStories(raw: unknown, isOpen: boolean): Record<string, DesignText> {
  const stories = Object.entries(fields(raw)).flatMap(([id, story]): [string, DesignText][] => {
    if (typeof story === 'string') return [[id, parsePlainText(story, { firstLineIsTitle: false })]]
    const text = normalizeContent(story, { isOpen })
    return text.blocks.length || isOpen ? [[id, text]] : []
  })
  return Object.fromEntries(stories)
}

/** Takes anything and never fails. Elements are kept as they are. `isOpen`: somebody is writing in its stories at this moment. */
export function normalizeDesignBody(raw: unknown, { isOpen = false }: { isOpen?: boolean } = {}): DesignBody {
  const body = fields(raw)
  const pages = readPages(body.pages, isFill(body.background) ? body.background : white(), elementsOf(body.elements))
  const activePage = isNumber(body.activePage) ? Math.min(pages.length - 1, Math.max(0, Math.round(body.activePage))) : 0
  const active = pages[activePage] as DesignPage

  const [masters, layers, swatches, stories] = [
    readMasters(body.masters),
    readLayers(body.layers),
    readSwatches(body.swatches),
    readStories(body.stories, isOpen),
  ]
  const guides = { v: list(fields(body.guides).v).filter(isNumber), h: list(fields(body.guides).h).filter(isNumber) }
  const margin = fields(body.margins)
  const side = (name: string) => (isNumber(margin[name]) ? margin[name] : 0)
  const { count, gutter } = fields(body.columns)
  const grid = fields(body.baselineGrid)
  const styles = readStyles(body.paragraphStyles)
  const source = normalizeContent(body.sourceContent)
  return {
    schemaVersion: 1,
    width: sizeOf(body.width),
    height: sizeOf(body.height),
    background: active.background,
    elements: active.elements,
    pages,
    activePage,
    category: textOf(body.category) || 'custom',
    brandApplied: body.brandApplied === true,
    ...(isNumber(body.bleed) && body.bleed > 0 && { bleed: Math.round(body.bleed) }),
    ...(masters.length && { masters }),
    ...((guides.v.length || guides.h.length) && { guides }),
    ...(isObject(body.margins) && { margins: { top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') } }),
    ...(isObject(body.columns) && {
      columns: {
        count: isNumber(count) ? Math.min(20, Math.max(1, Math.round(count))) : 1,
        gutter: isNumber(gutter) ? Math.max(0, gutter) : 16,
      },
    }),
    ...(layers.length && { layers }),
    ...(body.facing === true && { facing: true as const }),
    ...(Object.keys(stories).length && { stories }),
    ...(isNumber(body.pageNumberStart) && { pageNumberStart: Math.round(body.pageNumberStart) }),
    ...(textOf(body.layoutStyleId) && { layoutStyleId: textOf(body.layoutStyleId) }),
    ...(swatches.length && { swatches }),
    ...(styles && { paragraphStyles: styles }),
    ...(isNumber(grid.spacing) &&
      grid.spacing > 0 && {
        baselineGrid: { spacing: hundredths(grid.spacing), ...(isNumber(grid.offset) && { offset: hundredths(grid.offset) }) },
      }),
    ...(source.blocks.length && { sourceContent: source }),
    editingMasterId: null,
  }
}

type Size = Pick<DesignSizePreset, 'w' | 'h' | 'category'>

export const blankDesign = ({ w, h, category }: Size) => ({
  schemaVersion: 1 as const,
  width: w,
  height: h,
  background: white(),
  elements: [] as DesignElement[],
  category,
})

/** A share of the shorter side. */
const MARGIN = 0.08

export function defaultMargins({ w, h }: Pick<Size, 'w' | 'h'>): Sides {
  const margin = Math.round(Math.min(w, h) * MARGIN)
  return { top: margin, right: margin, bottom: margin, left: margin }
}

export function newDesignBody(size: Size, pageCount = 1): DesignBody {
  const pages = Array.from({ length: Math.max(1, pageCount) }, (_, at) => ({ id: `pg-${at + 1}`, background: white(), elements: [] }))
  return {
    ...normalizeDesignBody({ ...blankDesign(size), pages }),
    margins: defaultMargins(size),
    columns: { count: 1, gutter: 16 },
    masters: [{ id: 'master-1', name: 'Master A', elements: [] }],
    layers: [{ ...BASE_LAYER }],
    guides: { v: [], h: [] },
    pageNumberStart: 1,
  }
}
