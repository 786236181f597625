// A drawing that several people work on. The studio hands over its picture when the hand rests; before anything of the others comes in,
// what was drawn here is shared, so that neither takes the other's away.
import { useCallback, useEffect, useMemo, useRef } from 'react'
import { mergeBodies } from '../../../../shared/liveDocuments/mergeBodies.ts'
import type { LiveEditing } from '../../lib/documents/liveEditing.ts'
import type { LiveDocument } from '../../liveDocuments/index.ts'

type Body = LiveEditing['body']
const WRITE_AFTER_MS = 300

class SharedDrawing {
  readonly #live: LiveDocument
  #base: Body
  #read: (() => Body) | null = null
  #isWriting = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(live: LiveDocument) {
    this.#live = live
    this.#base = live.body.body
  }

  readonly write = (): void => {
    clearTimeout(this.#timer)
    const read = this.#read
    if (!read) return
    this.#read = null
    const mine = read()
    const base = this.#base
    this.#isWriting = true
    this.#live.body.change((shared) => (shared === base ? mine : mergeBodies(base, mine, shared)))
    this.#isWriting = false
    this.#base = this.#live.body.body
  }
  readonly take = (body: unknown): void => {
    this.#read = () => (typeof body === 'function' ? body() : body) as Body
    clearTimeout(this.#timer)
    this.#timer = setTimeout(this.write, WRITE_AFTER_MS)
  }

  get editing(): LiveEditing {
    const { body, people } = this.#live
    const { undo } = body
    const hasUnshared = () => this.#read !== null
    return {
      get body() {
        return body.body
      },
      change: (next) => body.change(next),
      onChange: (listener) =>
        body.onChange((shared) => {
          if (this.#isWriting) return
          this.#base = shared
          listener(shared)
        }),
      undo: {
        get canUndo() {
          return hasUnshared() || undo.canUndo
        },
        get canRedo() {
          return undo.canRedo
        },
        checkpoint: () => {
          this.write()
          undo.checkpoint()
        },
        undo: () => {
          this.write()
          undo.undo()
        },
        redo: () => undo.redo(),
      },
      people,
    }
  }
}

export function useSharedDrawing(live: LiveDocument): { editing: LiveEditing; onChange: (body: unknown) => void } {
  const made = useRef<{ live: LiveDocument; drawing: SharedDrawing } | null>(null)
  if (made.current?.live !== live) made.current = { live, drawing: new SharedDrawing(live) }
  const { drawing } = made.current
  useEffect(() => {
    live.beforeFrame = drawing.write
    return () => {
      live.beforeFrame = null
      drawing.write()
    }
  }, [live, drawing])
  const editing = useMemo(() => drawing.editing, [drawing])
  return { editing, onChange: useCallback((body: unknown) => drawing.take(body), [drawing]) }
}
