// A PowerPoint file as a deck: everything lies where it lay and looks as it did, as far as a slide here can show it.
import { migrateSlidesBody } from '../../../shared/slides/deck.ts'
import { resolveTheme } from '../../../shared/slides/themes.ts'
import { SLIDE_H, SLIDE_W, type Slide, type SlideDeck, type SlideElement } from '../../../shared/slides/types.ts'
import { all, childOf, childrenOf, first, numberOf, type OfficeParts, openParts, textOf, type Xml } from '../package.ts'
import { Refusal, refuseOle } from '../unpack.ts'
import { type Place, placeInGroup, placeOnSlide } from './place.ts'
import { elementsOf, type Reading, Shortfall } from './readElements.ts'
import { groundOf, PRESENTATION, placeholderOf, type Surroundings, surroundingsOf, treeOf } from './surroundings.ts'
import { plainParagraphs } from './texts.ts'

export interface ReadDeck {
  body: SlideDeck
  /** Those that came as a plain box. */
  skippedShapes: number
  notKept?: string
}

interface Thing {
  node: Xml
  place: Place
  /** The outermost one that it belongs to. */
  group: Xml | undefined
}

/** From back to front. Of alternatives, the one that every program can show. */
function* thingsOn(tree: Xml | undefined, place: Place, group?: Xml): Generator<Thing> {
  for (const node of childrenOf(tree)) {
    if (node.name === 'p:grpSp') yield* thingsOn(node, placeInGroup(node, place), group ?? node)
    else if (node.name === 'mc:AlternateContent') yield* thingsOn(childOf(node, 'mc:Fallback') ?? childOf(node, 'mc:Choice'), place, group)
    else if (/^p:(?:sp|pic|graphicFrame|cxnSp)$/.test(node.name)) yield { node, place, group }
  }
}

function notesOf(slide: string, parts: OfficeParts): string {
  const notes = parts.relations(slide).find(({ target }) => /notesSlide\d+\.xml$/.test(target))?.target
  return [...thingsOn(treeOf(notes ? parts.root(notes) : undefined), (own) => own)]
    .filter(({ node }) => placeholderOf(node)?.kind !== 'furniture')
    .flatMap(({ node }) => plainParagraphs(childOf(node, 'p:txBody')))
    .join('\n')
}

/** As the presentation lists them; the numbers in their names say nothing when it does. */
function slideNames(parts: OfficeParts): string[] {
  const targets = new Map(parts.relations(PRESENTATION).map(({ id, target }) => [id, target]))
  const listed = childrenOf(childOf(parts.root(PRESENTATION), 'p:sldIdLst')).flatMap(
    ({ attribs }) => targets.get(attribs['r:id'] ?? '') ?? [],
  )
  if (listed.length) return listed.filter((name) => parts.names.includes(name))
  const number = (name: string) => Number(/\d+/.exec(name.split('/').at(-1) ?? '')?.[0])
  return parts.names.filter((name) => /^ppt\/slides\/slide\d+\.xml$/.test(name)).sort((a, b) => number(a) - number(b))
}

/** What is no place for title or text on a layout or master stands behind every slide. */
function* thingsBehind({ layers }: Surroundings, place: Place): Generator<Thing & { layer: string }> {
  const [slide, ...behind] = layers
  const shows = (root: Xml | undefined) => !/^(?:0|false)$/.test(root?.attribs.showMasterSp ?? '')
  const [layout] = behind
  const shown = !shows(slide?.root) ? [] : shows(layout?.root) ? behind : behind.slice(0, 1)
  for (const { name, root } of shown.toReversed()) {
    for (const thing of thingsOn(treeOf(root), place)) if (!placeholderOf(thing.node)) yield { ...thing, layer: name }
  }
}

export function readSlides(file: Uint8Array): ReadDeck {
  refuseOle(file)
  const parts = openParts(file)
  const names = slideNames(parts)
  if (!names.length) throw new Refusal('No slides found in that file.')
  const size = first(parts.root(PRESENTATION), 'p:sldSz')
  const { place, unit } = placeOnSlide({ width: numberOf(size, 'cx') || 12_192_000, height: numberOf(size, 'cy') || 6_858_000 })
  const shortfall = new Shortfall()

  const slides = names.map((name, index): Slide => {
    const root = parts.root(name)
    shortfall.losses.add('link on a slide', all(root, 'a:hlinkClick').filter(({ attribs }) => attribs['r:id']).length)
    shortfall.losses.add('hidden slide', /^(?:0|false)$/.test(root?.attribs.show ?? '') ? 1 : 0)
    const isStruck = (run: Xml) => /^(?:sng|dbl)Strike$/.test(childOf(run, 'a:rPr')?.attribs.strike ?? '') && textOf(run).trim()
    shortfall.losses.add('struck-out text', all(root, 'a:r').filter(isStruck).length)
    const moves = ['p:set', 'p:anim', 'p:animEffect', 'p:animMotion'].some((move) => first(childOf(root, 'p:timing'), move))
    shortfall.losses.add('animated slide', moves ? 1 : 0)
    const around = surroundingsOf(name, parts)
    const reading: Reading = { parts, around, unit, place, layer: name, shortfall }
    const groups = new Map<Xml, string>()
    const elements: SlideElement[] = []
    const add = ({ node, place: own, group }: Thing, layer: string) => {
      const found = elementsOf(node, { ...reading, place: own, layer })
      // Words stay on the shape that they stood in.
      const holder = group ?? (found.length > 1 ? node : undefined)
      if (holder && !groups.has(holder)) groups.set(holder, `imp-${index}-group-${groups.size}`)
      const groupId = holder && groups.get(holder)
      for (const element of found) {
        const at = elements.length
        elements.push({ ...element, id: `imp-${index}-${at}`, z: 10 + at, ...(groupId && { groupId }) } as SlideElement)
      }
    }
    for (const { layer, ...thing } of thingsBehind(around, place)) add(thing, layer)
    for (const thing of thingsOn(treeOf(parts.root(name)), place)) add(thing, name)
    const hasBody = elements.some((element) => element.type === 'text' && element.styleRole === 'body')
    return {
      id: `imp-${index}`,
      schemaVersion: 2,
      layout: hasBody ? 'title-content' : 'title',
      elements,
      background: { type: 'solid', color: groundOf(around) ?? resolveTheme(null).background },
      transition: 'none',
      notes: notesOf(name, parts),
    }
  })
  for (const name of parts.names.filter((one) => /^ppt\/comments\/[^/]+\.xml$/i.test(one)))
    shortfall.losses.add('comment', childrenOf(parts.root(name)).filter((one) => /^p\d*:cm$/.test(one.name)).length)
  const notKept = shortfall.losses.text()
  const body = migrateSlidesBody({ schemaVersion: 2, theme: 'ombri-default', size: { w: SLIDE_W, h: SLIDE_H }, slides })
  return { body, skippedShapes: shortfall.boxes, ...(notKept && { notKept }) }
}
