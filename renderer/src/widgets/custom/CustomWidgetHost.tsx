// Shows the page of a custom widget and answers it. The page is never trusted: it can only send messages, and each is checked.
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import {
  type CustomWidgetContent,
  MOST_STATE_BYTES,
  parseCustomWidgetContent,
  writeCustomWidgetContent,
} from '../../../../shared/customWidgets/content.ts'
import { parseWidgetFrameMessage, type WidgetFrameMessage } from '../../../../shared/customWidgets/messages.ts'
import type { Widget, WidgetPatch } from '../../../../shared/records/widget.ts'
import { keepDraft } from '../../lib/drafts.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { heightAbove } from '../../lib/widgetFrame/useAutoHeight.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { useWidgetDraft } from '../kit/useDraft.ts'
import { noteUse, takeFirstHeight, tellError } from './build.ts'
import styles from './custom.module.css'
import { followInputs } from './inputs.ts'
import { WidgetActions } from './runAction.ts'
import { Sandbox } from './sandbox.ts'

const SAVE_MS = 400
const READY_MS = 3000
/** A page whose own start never ends is ended by the core after ten seconds. */
const LOAD_MS = 15_000
const CALM_MS = 300
const [LEAST_HEIGHT, LEAST_FIRST, MOST_FIRST] = [120, 140, 900]
const TOO_MUCH = 'This work widget tried to save more data than a work widget may hold.'

/** Of pages that began anew: none of them takes the place of one that still waits. */
let turns = 0
let schemeNow: { classes: string; query: string } | undefined
/** The page has the same ground as the widgets around it. Asked for by many at once, and each time the browser works out all styles anew. */
function readScheme(): string {
  const root = document.documentElement
  if (schemeNow?.classes === root.className) return schemeNow.query
  const [, ground] = /^\s*#([\da-f]{6})\s*$/i.exec(getComputedStyle(root).getPropertyValue('--surface')) ?? []
  const query = `${root.classList.contains('dark') ? 'dark=1&' : ''}${ground ? `ground=${ground}&` : ''}`
  schemeNow = { classes: root.className, query }
  setTimeout(() => {
    schemeNow = undefined
  })
  return query
}
function watchScheme(tell: () => void) {
  const watcher = new MutationObserver(tell)
  watcher.observe(document.documentElement, { attributeFilter: ['class'] })
  return () => watcher.disconnect()
}

/** Another code is another page. */
function markOf(text: string): string {
  let mark = 0
  for (let at = 0; at < text.length; at++) mark = (Math.imul(mark, 31) + text.charCodeAt(at)) | 0
  return `${(mark >>> 0).toString(36)}${text.length.toString(36)}`
}

/** Title and height as a page wishes them: no page may write without pause. */
class Wishes {
  readonly #id: string
  #wanted: WidgetPatch = {}
  #timer: ReturnType<typeof setTimeout> | undefined
  constructor(id: string) {
    this.#id = id
  }
  add(patch: WidgetPatch) {
    this.#wanted = { ...this.#wanted, ...patch }
    this.#timer ??= setTimeout(() => {
      this.#timer = undefined
      const widget = widgetById(this.#id)
      const wanted = this.#wanted
      this.#wanted = {}
      if (!widget || ((wanted.title ?? widget.title) === widget.title && (wanted.height ?? widget.height) === widget.height)) return
      useWidgetStore
        .getState()
        .update(this.#id, wanted, { record: false })
        .catch((fault: unknown) => console.warn('[custom widgets] title or height could not be saved:', fault))
    }, CALM_MS)
  }
  height(pixels: number) {
    const widget = widgetById(this.#id)
    if (!widget) return
    // It grows, but never over what stands below it.
    const room = heightAbove(widget, useWidgetStore.getState().widgets)
    this.add({ height: Math.round(Math.min(pixels, Math.max(widget.height, room))) })
  }
}

type State = CustomWidgetContent['state']

export interface CustomWidgetHostProps {
  widget: Widget
  content: CustomWidgetContent
  /** Something lies over it: the keyboard stays out. */
  isCovered: boolean
}

export function CustomWidgetHost({ widget, content, isCovered }: CustomWidgetHostProps) {
  const { id } = widget
  const { editable } = usePresentation()
  const scheme = useSyncExternalStore(watchScheme, readScheme)
  const [turn, setTurn] = useState(0)
  const [isGone, setGone] = useState(false)
  const place = useRef<HTMLDivElement>(null)
  const newest = useRef(widget)
  newest.current = widget
  const draft = useWidgetDraft<State>(widget, {
    read: (text) => parseCustomWidgetContent(text).state,
    // Description, code or permissions may have changed while the page thought.
    write: (state) => writeCustomWidgetContent({ ...parseCustomWidgetContent(widgetById(id)?.content ?? newest.current.content), state }),
    merge: mergeElements,
    delay: SAVE_MS,
  })
  const shown = useRef<Sandbox>(null)
  const mark = markOf(content.code)
  const query = `${scheme}v=${mark}${content.net ? 'n' : ''}${turn || ''}`

  /** While the page has yet to begin anew with what came from elsewhere. */
  const behind = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => {
    const follow = () => {
      behind.current = undefined
      const page = shown.current
      if (!page || page.knows === JSON.stringify(draft.value)) return
      // What somebody is typing in it would be gone.
      if (page.holdsWords || page.wasPressed() !== 'no') {
        behind.current = setTimeout(follow, CALM_MS)
        return
      }
      // Changed on another device, or taken back: the page begins anew with it.
      setTurn(++turns)
    }
    const forget = draft.watch(() => behind.current ?? follow())
    // A page that has waited may have missed something.
    follow()
    return () => {
      forget()
      clearTimeout(behind.current)
      behind.current = undefined
    }
  }, [draft])

  useLayoutEffect(() => {
    const slot = place.current
    if (!slot) return
    setGone(false)
    const wishes = new Wishes(id)
    // The page begins with what the core has. What was entered a moment ago would be missing there, and pass for deleted with the next entry.
    void draft.flush()
    const sandbox = Sandbox.open({ id, query, net: content.net })
    sandbox.knows ??= JSON.stringify(draft.value)
    shown.current = sandbox
    const actions = new WidgetActions(newest.current, () => sandbox.wasPressed())
    const gone = () => setGone(true)
    let late = sandbox.isReady ? undefined : setTimeout(gone, LOAD_MS)

    const takeState = (state: State) => {
      const text = JSON.stringify(state)
      if (text.length > MOST_STATE_BYTES) return tellError(id, TOO_MUCH)
      // What came from elsewhere since the page began is unknown to it, and would go.
      const stored = JSON.stringify(draft.value)
      const whole = sandbox.knows === undefined || sandbox.knows === stored ? text : mergeElements(sandbox.knows, text, stored)
      sandbox.knows = text
      draft.set(JSON.parse(whole))
    }
    const answer = async (requestId: string, action: unknown) => {
      const result = await actions.run(requestId, action)
      if (!result.ok) tellError(id, result.reason)
      sandbox.post({ type: 'act-result', id: requestId, payload: result })
    }
    const take = ({ type, payload }: WidgetFrameMessage) => {
      if (type === 'ready') {
        clearTimeout(late)
        sandbox.isReady = true
        setGone(false)
        return tellError(id)
      }
      if (type === 'error') return tellError(id, payload)
      if (!editable) return
      if (type === 'state') takeState(payload)
      if (type === 'title') wishes.add({ title: payload })
      if (type === 'height') wishes.height(Math.max(LEAST_HEIGHT, payload + 44))
      if (type === 'natural-height' && takeFirstHeight(id) && payload > 40)
        wishes.height(Math.min(MOST_FIRST, Math.max(LEAST_FIRST, payload + 52)))
      if (type === 'act') void answer(payload.id, payload.action)
    }
    sandbox.show(slot, {
      message(data) {
        const message = parseWidgetFrameMessage(data)
        if (message) take(message)
      },
      loaded() {
        clearTimeout(late)
        if (!sandbox.isReady) late = setTimeout(gone, READY_MS)
      },
      ended: gone,
    })
    const save = async () => {
      await sandbox.save()
      await draft.flush()
    }
    const forgetDraft = keepDraft(id, save)
    const stopInputs = followInputs(id, (inputs) => sandbox.post({ type: 'inputs', payload: inputs }))
    // A press inside the page is only seen as the window losing its keyboard to it.
    const onBlur = () => {
      if (document.activeElement !== sandbox.element) return
      noteUse(id)
      useWidgetStore.getState().setActive(id)
    }
    addEventListener('blur', onBlur)
    return () => {
      clearTimeout(late)
      removeEventListener('blur', onBlur)
      stopInputs()
      forgetDraft()
      void save()
      sandbox.leave()
    }
  }, [id, query, content.net, editable, draft])

  const name = widget.title || 'Work widget'
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page has a frame of its own
  useLayoutEffect(() => {
    const frame = place.current?.querySelector('iframe')
    if (frame) frame.title = name
  }, [name, query])

  return (
    <div className={styles.host} inert={isCovered}>
      <div ref={place} className={styles.page} hidden={isGone} />
      {isGone && (
        <div className={styles.gone} role="alert">
          <p>This work widget has stopped. What you entered is kept.</p>
          <Button small icon="refresh" onClick={() => setTurn(++turns)}>
            Load again
          </Button>
        </div>
      )}
    </div>
  )
}
