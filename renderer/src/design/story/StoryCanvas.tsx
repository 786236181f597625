// A story that is edited where it stands: caret and selection over its lines, and a hidden field that takes the keys.
import { type ClipboardEvent, type KeyboardEvent, type MouseEvent, type PointerEvent, useLayoutEffect, useRef } from 'react'
import { storyFrames } from '../../../../shared/design/flow/reflow.ts'
import {
  deleteInStory,
  pasteStoryBlocks,
  replaceStoryRange,
  type StoryBlockKind,
  type StoryEdit,
  setStoryBlockKind,
  splitStoryBlock,
} from '../../../../shared/design/story/edits.ts'
import { caretRectFor, placeOnNextLine, positionAtPoint, selectionRects } from '../../../../shared/design/story/geometry.ts'
import {
  caretAt,
  isCollapsed,
  isSameText,
  placeIn,
  type StoryPosition,
  segmentsOf,
  selectedBlocks,
  selectedText,
  selectStory,
  stepPlace,
  textAround,
  wordAround,
} from '../../../../shared/design/story/places.ts'
import { blockPlainText, normalizeContent } from '../../../../shared/design/text.ts'
import { parseJson } from '../../../../shared/records/common.ts'
import { inputOf } from '../../lib/pastePayload/clipboardForms.ts'
import { bringIntoView } from '../editor/bringIntoView.ts'
import { readStory } from '../editor/clipboard.ts'
import { type StoryEditing, useDesign, useDesignSession } from '../editor/session.ts'
import { textMeasure } from '../measure.ts'
import styles from './story.module.css'

/**
 * Looked up by event.code without its "Digit": Ctrl+Alt+2 gives "Digit2", then "2", then heading2.
 * The code names the key itself, while Alt can change the character it yields.
 */
const KINDS: Readonly<Record<string, StoryBlockKind>> = { 0: 'paragraph', 1: 'heading1', 2: 'heading2', 3: 'heading3' }
const ARROWS: Readonly<Record<string, 1 | -1>> = { ArrowLeft: -1, ArrowRight: 1 }
const LINES: Readonly<Record<string, 1 | -1>> = { ArrowUp: -1, ArrowDown: 1 }
const EDGES: Readonly<Record<string, 1 | -1>> = { Home: -1, End: 1 }

/** Beside the plain words: within stories, headings and lists stay what they are. */
const STORY_TYPE = 'application/x-ombrix-story'

/**
 * The caret is drawn in units of the page, so its width is divided by scale: at 0.5 it is 2.8
 * units, which is 1.4 pixels on the screen. It never gets thinner than one unit.
 */
interface StoryCanvasProps {
  /** Pixels of the screen for one of the page. */
  scale: number
  /** The page scrolls, and goes along with the caret. */
  follows: boolean
}

/**
 * The key makes a new Surface for another story, so the hidden field and the composing flag start
 * afresh. While no story is edited nothing is drawn.
 */
export function StoryCanvas(props: StoryCanvasProps) {
  const editing = useDesign(({ story }) => story)
  return editing && <Surface key={editing.storyId} editing={editing} {...props} />
}

/**
 * The text lives in the session, not in the field: each input is taken out of the textarea and
 * applied to the story, and the caret and the marks are computed anew from the design at each
 * render.
 */
function Surface({ editing: { storyId, selection }, scale, follows }: StoryCanvasProps & { editing: StoryEditing }) {
  const session = useDesignSession()
  const design = useDesign((state) => state.design)
  const field = useRef<HTMLTextAreaElement>(null)
  const mark = useRef<HTMLElement>(null)
  // A ref and not state, since the handlers must see the change at once and nothing drawn depends
  // on it.
  const isComposing = useRef(false)
  const measure = textMeasure()
  const story = session.storyOf(storyId)
  const paragraphs = session.paragraphsOf(storyId)
  const { focus } = selection
  const caret = caretRectFor(design, storyId, paragraphs, focus, measure)
  const isHere = caret?.pageIndex === design.activePage
  const marked = selectionRects(design, storyId, paragraphs, { story, selection, measure })

  // Before the first paint, so that keys typed right after opening already land in the field.
  useLayoutEffect(() => field.current?.focus({ preventScroll: true }), [])
  const page = caret?.pageIndex
  // Only where the caret goes leads to another page; whoever turns the pages leaves the story.
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each move of the caret
  useLayoutEffect(() => {
    if (page !== undefined) session.followTo(page)
    if (follows) bringIntoView(mark.current, session.stage.current)
  }, [selection, page, follows, session])

  // Typing and deleting name a run with the story's id; splits, pastes, cuts and changes of kind
  // pass none.
  const apply = ({ doc, caret: next }: StoryEdit, run?: string) => session.changeStory(storyId, doc, { caret: next, ...(run && { run }) })
  // An undefined place leaves the selection as it is, so callers pass on a failed lookup without
  // checking. With keepsAnchor the selection stretches from its anchor; without it, it shrinks to
  // a caret.
  const moveTo = (place: StoryPosition | undefined, keepsAnchor: boolean) => {
    if (place) session.selectInStory(keepsAnchor ? { anchor: selection.anchor, focus: place } : caretAt(place))
  }
  // The field is emptied after each input, so its value is just what was added since. During a
  // composition it must keep its value, because the input method still works on it. A second call
  // after the same input finds an empty field and does nothing.
  const take = () => {
    const input = field.current
    if (!input?.value || isComposing.current) return
    const text = input.value
    input.value = ''
    apply(replaceStoryRange(story, selection, text), `typing ${storyId}`)
  }

  // True means the key was dealt with and its default is cancelled. False lets the browser write
  // the character into the field, from where take fetches it. The order of the branches matters,
  // since several keys fit more than one.
  const answerKey = (event: KeyboardEvent): boolean => {
    const { key, shiftKey, altKey } = event
    const command = event.ctrlKey || event.metaKey
    const letter = key.toLowerCase()
    const kind = command && altKey ? KINDS[event.code.replace('Digit', '')] : undefined
    // Home and End, or an arrow with Ctrl or Cmd, lead to the start or end of the whole paragraph
    // or list item and not of the line as it is set.
    const edge = EDGES[key] ?? (command ? ARROWS[key] : undefined)
    if (key === 'Escape') leave()
    else if (kind) apply(setStoryBlockKind(story, focus, kind))
    else if (command && letter === 'a') session.selectInStory(selectStory(story))
    else if (command && letter === 'z') shiftKey ? session.redo() : session.undo()
    else if (command && letter === 'y') session.redo()
    else if (command && EDGES[key]) {
      // Has to come before the edge branch: Ctrl+Home sets edge too and would stop at the start of
      // the paragraph.
      const whole = selectStory(story)
      moveTo(key === 'Home' ? whole.anchor : whole.focus, shiftKey)
    } else if (edge) {
      const own = segmentsOf(story).find((segment) => isSameText(segment, focus))
      moveTo(own && placeIn(own, edge < 0 ? 0 : own.text.length), shiftKey)
    } else if (ARROWS[key]) {
      const by = ARROWS[key]
      // Without Shift, an arrow on a selection goes to its end on that side instead of stepping on
      // from the focus.
      const isOut = !isCollapsed(selection) && !shiftKey
      moveTo(isOut ? edgeOf(by) : stepPlace(story, focus, by), shiftKey)
    } else if (LINES[key]) moveTo(placeOnNextLine(design, storyId, paragraphs, { place: focus, by: LINES[key], measure }), shiftKey)
    else if (key === 'Enter') apply(splitStoryBlock(story, selection))
    else if (key === 'Backspace' || key === 'Delete') {
      apply(deleteInStory(story, selection, { by: key === 'Delete' ? 1 : -1, wholeWord: command || altKey }), `deleting ${storyId}`)
    } else return false
    return true
  }
  /** Where an arrow leads out of a selection. */
  const edgeOf = (by: 1 | -1): StoryPosition => {
    const { anchor } = selection
    // One number per place, to compare by block, then item, then offset: block 2, item 3, offset 5
    // gives 2003000005, after block 2, item 0, offset 900 with 2000000900. This needs offsets
    // below a million and fewer than a thousand items.
    const order = (place: StoryPosition) => place.block * 1e9 + (place.item ?? 0) * 1e6 + place.offset
    // Reads as (anchor < focus) === (by > 0). With the anchor at 7, the focus at 2 and by -1, both
    // sides are false, so the focus at 2 is taken, the earlier end.
    return order(anchor) < order(focus) === by > 0 ? focus : anchor
  }
  const leave = () => {
    // The frame on the page in view becomes the selected element, so that work goes on there;
    // without one nothing is selected.
    const frame = storyFrames(design, storyId).find(({ page: own }) => own === design.pages[design.activePage])
    session.store.setState({ story: null, selected: new Set(frame ? [frame.element.id] : []) })
    session.focus()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    // While a composition runs, Enter or an arrow belongs to the input method and must not split
    // or move anything.
    if (event.nativeEvent.isComposing || isComposing.current) return
    if (answerKey(event)) event.preventDefault()
  }

  const copy = (event: ClipboardEvent): boolean => {
    event.preventDefault()
    event.stopPropagation()
    // False tells onCut that nothing was copied, so it deletes nothing.
    if (isCollapsed(selection)) return false
    // Doubled breaks put a blank line between paragraphs in the plain text: "a\nb" leaves as
    // "a\n\nb".
    event.clipboardData.setData('text/plain', selectedText(story, selection).replaceAll('\n', '\n\n'))
    event.clipboardData.setData(STORY_TYPE, JSON.stringify({ blocks: selectedBlocks(story, selection) }))
    return true
  }
  const onPaste = (event: ClipboardEvent) => {
    event.preventDefault()
    event.stopPropagation()
    // The clipboard data can be read only while the event is handled, so both reads happen before
    // the promise.
    const input = inputOf(event.clipboardData)
    if (!input.text && !input.html) return
    const copied = normalizeContent(parseJson(event.clipboardData.getData(STORY_TYPE)), { isOpen: true })
    void (copied.blocks.length ? Promise.resolve(copied) : readStory(input)).then(({ blocks }) => {
      // Reading may take a while, so the selection and the story are fetched again. If this story
      // is no longer the one being edited, the paste is dropped.
      const now = session.state.story
      if (now?.storyId !== storyId) return
      const [first] = blocks
      // A lone paragraph or title goes in as words at the caret; anything else goes in as blocks.
      const isPlain = blocks.length === 1 && first && ['paragraph', 'title'].includes(first.kind)
      const own = session.storyOf(storyId)
      const words = isPlain && copied.blocks.length ? blockPlainText(first) : input.text.trim()
      apply(isPlain ? replaceStoryRange(own, now.selection, words) : pasteStoryBlocks(own, now.selection, blocks))
    })
  }

  const placeOf = (event: PointerEvent): StoryPosition | undefined => {
    const box = (event.target as Element).closest('[data-slide-canvas]')?.getBoundingClientRect()
    if (!box) return undefined
    // The share of the box times the page size takes the zoom out: with a page of 800 shown 400
    // pixels wide, a press 100 pixels from the left is at x 200.
    const point = {
      pageIndex: design.activePage,
      x: ((event.clientX - box.left) / box.width) * design.width,
      y: ((event.clientY - box.top) / box.height) * design.height,
    }
    return positionAtPoint(design, storyId, paragraphs, point, measure)
  }
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.stopPropagation()
    // The words must not take the focus from the field, so the default is cancelled and the field
    // focused by hand.
    event.preventDefault()
    field.current?.focus({ preventScroll: true })
    const place = placeOf(event)
    if (!place) return
    // Moves keep arriving here when the pointer leaves the frame, and onPointerMove takes the
    // capture as the sign of a drag.
    event.currentTarget.setPointerCapture(event.pointerId)
    moveTo(place, event.shiftKey)
  }
  /** How often it was pressed, the click tells, and not the pointer's own events. What was drawn beyond the word or the line stays chosen. */
  const pressMore = ({ detail }: MouseEvent) => {
    if (detail < 2) return
    const { anchor } = selection
    // Two clicks choose the word, three or more the whole text around the anchor. For a word from
    // 4 to 9, a focus at 6 chooses it, while one drawn to 15 keeps the selection.
    const around = detail === 2 ? wordAround(story, anchor) : textAround(story, anchor)
    const isWithin = isSameText(focus, anchor) && focus.offset >= around.anchor.offset && focus.offset <= around.focus.offset
    if (isWithin) session.selectInStory(around)
  }
  const frames = storyFrames(design, storyId).filter(({ page: own }) => own === design.pages[design.activePage])
  return (
    <>
      {marked
        .filter(({ pageIndex }) => pageIndex === design.activePage)
        .map(({ x, y, w, h }) => (
          <i key={`${x} ${y}`} className={styles.marked} data-testid="design-marked" style={{ left: x, top: y, width: w, height: h }} />
        ))}
      {isHere && (
        <i
          ref={mark}
          // A new one after each move, so that it does not blink while somebody types.
          key={`${focus.block} ${focus.item} ${focus.offset}`}
          className={styles.caret}
          data-testid="design-caret"
          style={{ left: caret.x, top: caret.y, height: caret.h, width: Math.max(1, 1.4 / scale) }}
        />
      )}
      {frames.map(({ element: { id, x, y, w, h } }) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: the field beside it takes the keys
        // biome-ignore lint/a11y/useKeyWithClickEvents: there too
        <div
          key={id}
          className={styles.words}
          data-words=""
          style={{ left: x, top: y, width: w, height: h }}
          onPointerDown={press}
          onPointerMove={(event) => {
            if (event.currentTarget.hasPointerCapture(event.pointerId)) moveTo(placeOf(event), true)
          }}
          onClick={pressMore}
          onDoubleClick={(event) => event.stopPropagation()}
        />
      ))}
      <textarea
        ref={field}
        className={styles.field}
        data-story=""
        data-testid="design-story-field"
        aria-label="Story text"
        spellCheck
        rows={1}
        style={{ left: isHere ? caret.x : 0, top: isHere ? caret.y : 0, fontSize: isHere ? caret.h / 1.4 : undefined }}
        onInput={take}
        onCompositionStart={() => {
          isComposing.current = true
        }}
        onCompositionEnd={() => {
          // The flag has to fall first, or take would return at once and leave the composed word
          // in the field.
          isComposing.current = false
          take()
        }}
        onKeyDown={onKeyDown}
        onKeyUp={(event) => event.stopPropagation()}
        onCopy={copy}
        onCut={(event) => copy(event) && apply(deleteInStory(story, selection, { by: 1 }))}
        onPaste={onPaste}
      />
    </>
  )
}
