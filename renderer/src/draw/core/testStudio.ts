// A studio without a screen, and the hand that draws in it: for tests.
import { drawingPieces } from '../../../../shared/draw/doc/bodyText.ts'
import type { DrawBox, DrawDocV2, DrawNode } from '../../../../shared/draw/doc/types.ts'
import { factsOf } from '../../../../shared/draw/geometry/facts.ts'
import { ReadyBody } from '../../lib/documentSaver/readyBody.ts'
import type { DrawPointerEvent } from '../tools/registry.ts'
import { drawBodyForStore } from './bodies.ts'
import type { LiveUndo } from './history.ts'
import type { DrawServices } from './services.ts'
import { createDrawStudio, type DrawStudioController } from './studio.ts'

export type Place = readonly [x: number, y: number]
type Held = Partial<Pick<DrawPointerEvent, 'shiftKey' | 'altKey' | 'button' | 'detail'>>

const nothing = () => undefined
export function testServices({ emit = nothing, liveUndo = null }: { emit?: (doc: DrawDocV2) => void; liveUndo?: LiveUndo | null } = {}) {
  const services: DrawServices = {
    raster: {
      hasSurface: () => false,
      floodFill: () => false,
      beginStroke: nothing,
      strokeTo: nothing,
      showErased: nothing,
      endStroke: () => false,
      dropStroke: nothing,
      sample: nothing,
      snapshot: async () => '',
      invalidate: nothing,
    },
    text: { measure: (text) => text },
    viewport: {
      getScroll: () => ({ left: 0, top: 0 }),
      setScroll: nothing,
      fitBox: nothing,
      fit: nothing,
      zoomTo: nothing,
      panBy: nothing,
      visibleRect: nothing,
    },
    host: {
      emit,
      liveUndo: () => liveUndo,
      saveRequest: nothing,
      session: nothing,
      title: () => 'Test',
      docOps: nothing,
      exportAs: async () => undefined,
    },
    ui: { focus: nothing },
  }
  return services
}

export class TestHand {
  readonly studio: DrawStudioController
  /** Every drawing that was handed to the host. */
  readonly kept: DrawDocV2[] = []

  constructor(body: unknown, { readOnly = false, liveUndo = null }: { readOnly?: boolean; liveUndo?: LiveUndo | null } = {}) {
    this.studio = createDrawStudio(body, testServices({ emit: (doc) => this.kept.push(doc), liveUndo }), { readOnly })
  }
  at([x, y]: Place, { altKey = false, button = 0, detail = 1, shiftKey = false }: Held = {}): DrawPointerEvent {
    return { p: { x, y }, clientX: x, clientY: y, button, shiftKey, altKey, metaKey: false, ctrlKey: false, pressure: 0.5, detail }
  }
  press(way: readonly Place[], held?: Held): void {
    const [from, ...rest] = way
    this.studio.pointerDown(this.at(from as Place, held))
    for (const place of rest) this.studio.pointerMove(this.at(place, held))
  }
  drag(way: readonly Place[], held?: Held): void {
    this.press(way, held)
    this.studio.pointerUp(this.at(way.at(-1) as Place, held))
  }
  key(key: string, held: { ctrlKey?: boolean; shiftKey?: boolean; altKey?: boolean } = {}): boolean {
    const code = /^[a-z]$/i.test(key) ? `Key${key.toUpperCase()}` : key === ' ' ? 'Space' : key
    const { altKey = false, ctrlKey = false, shiftKey = false } = held
    const fields = { metaKey: false, inField: false, inStudioField: false, preventDefault: nothing }
    return this.studio.keyDown({ key, code, altKey, ctrlKey, shiftKey, ...fields })
  }
  get objects(): readonly DrawNode[] {
    return this.studio.doc().layers.flatMap((layer) => (layer.kind === 'vector' ? layer.objects : []))
  }
  /** Of each object: left, top, width and height, in whole units. */
  get boxes(): number[][] {
    return this.objects.map((object) => {
      const { x, y, w, h } = factsOf(object).bounds as DrawBox
      return [x, y, w, h].map((value) => Math.round(value) || 0)
    })
  }
  get labels(): string[] {
    return this.studio.get().past.map(({ label }) => label)
  }
  /** As the host would store it now. */
  get stored(): unknown {
    const { doc, storedSchema, v2Writes } = this.studio.get()
    return new ReadyBody(...drawingPieces(drawBodyForStore(doc, { stored: storedSchema, allowV2: v2Writes }))).read()
  }
}
