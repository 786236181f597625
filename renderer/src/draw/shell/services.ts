// What a studio on the screen hands to its drawing: the stage that is there, and the host around it as it is at that moment.
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { api } from '../../lib/api/index.ts'
import type { NewBody } from '../../lib/documentSaver/documentSaver.ts'
import type { DocumentActions } from '../../lib/documents/actions.ts'
import type { LiveEditing } from '../../lib/documents/liveEditing.ts'
import { DrawingWriter, drawBodyForStore } from '../core/bodies.ts'
import type { LiveUndo } from '../core/history.ts'
import type { DrawExportFormat, DrawExportOptions, DrawHost, DrawServices, ViewportService } from '../core/services.ts'
import type { DrawStudioController } from '../core/studio.ts'
import { measureDrawText } from '../core/texts.ts'
import { PaintLayers } from '../paint/paintLayers.ts'

export interface HostProps {
  title: string
  onChange: (body: NewBody) => void
  documentOps?: DocumentActions | undefined
  liveUndo?: LiveUndo | undefined
  /** Several people draw at once. */
  live?: LiveEditing | undefined
  onSaveRequest?: (() => unknown) | undefined
  session?: Readonly<Record<string, unknown>> | undefined
}

const stepsOf = (steps: LiveEditing['undo']): LiveUndo => ({
  checkpoint: () => steps.checkpoint(),
  undo: () => steps.undo(),
  redo: () => steps.redo(),
  canUndo: () => steps.canUndo,
  canRedo: () => steps.canRedo,
})

/** Before the stage is there, and after it is gone, nothing moves. */
class Viewport implements ViewportService {
  view: ViewportService | null = null
  getScroll = () => this.view?.getScroll() ?? { left: 0, top: 0 }
  setScroll = (left: number, top: number) => this.view?.setScroll(left, top)
  fitBox: ViewportService['fitBox'] = (box, options) => this.view?.fitBox(box, options)
  fit = () => this.view?.fit()
  zoomTo = (zoom: number) => this.view?.zoomTo(zoom)
  panBy = (dx: number, dy: number) => this.view?.panBy(dx, dy)
  visibleRect = () => this.view?.visibleRect()
}

class StudioHost implements DrawHost {
  readonly #props: () => HostProps
  readonly #studio: () => DrawStudioController
  readonly #writer = new DrawingWriter()

  constructor(props: () => HostProps, studio: () => DrawStudioController) {
    this.#props = props
    this.#studio = studio
  }

  /** The form is chosen when the host writes, not with every move of the pointer. */
  emit(doc: DrawDocV2): void {
    const studio = this.#studio()
    const read = () => {
      const { storedSchema, v2Writes } = studio.get()
      const body = drawBodyForStore(doc, { stored: storedSchema, allowV2: v2Writes })
      // Once written in the newer form it stays in it.
      if (body.schemaVersion > storedSchema) studio.set({ storedSchema: body.schemaVersion })
      return body
    }
    this.#props().onChange(this.#writer.reader(read))
  }
  liveUndo = () => {
    const { live, liveUndo } = this.#props()
    return liveUndo ?? (live ? stepsOf(live.undo) : null)
  }
  saveRequest = () => this.#props().onSaveRequest
  session = () => this.#props().session
  title = () => this.#props().title
  docOps = () => this.#props().documentOps

  async exportAs(format: DrawExportFormat, options: DrawExportOptions = {}): Promise<void> {
    const studio = this.#studio()
    const { compat } = studio.get()
    if (compat.readOnly) return studio.status('This artwork was made in a newer OmbrixDraw — update to export it.')
    studio.busy(`Exporting ${format.toUpperCase()}…`)
    try {
      await studio.settle()
      const answer = await api.draw.export({ draw: studio.doc(), title: this.title() || 'drawing', format, ...options })
      if (answer.ok) studio.status(`Saved to ${answer.path}`)
      else if (answer.error) studio.status(answer.error)
    } catch (error) {
      console.error('[draw] could not export', error)
      studio.status('This artwork could not be exported. Nothing was written.')
    } finally {
      studio.busy(null)
    }
  }
  end(): void {
    this.#writer.end()
  }
}

export interface ScreenServices extends DrawServices {
  viewport: Viewport
  raster: PaintLayers
  host: StudioHost
}
export function createDrawServices(props: () => HostProps, studio: () => DrawStudioController, focus: () => void): ScreenServices {
  return {
    raster: new PaintLayers(() => studio().doc()),
    text: { measure: measureDrawText },
    viewport: new Viewport(),
    host: new StudioHost(props, studio),
    ui: { focus },
  }
}
