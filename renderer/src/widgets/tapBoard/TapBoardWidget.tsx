// A board of large buttons for what the user does again and again: programs, sites, keys, texts, commands.
import { type DragEvent, type KeyboardEvent, type MouseEvent, useEffect, useMemo, useRef, useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import {
  copyButton,
  DECK_PALETTE,
  firstEmptySlot,
  GRID_SLOTS,
  putButton,
  type TapBoardButton,
  type TapBoardConfig,
  topPageOf,
} from '../../../../shared/tapBoard/deck.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { buildTapBoardButtonMenu } from '../kit/menus.ts'
import { AccessibilityDialog } from './AccessibilityDialog.tsx'
import { AssistantDialog } from './AssistantDialog.tsx'
import { changeDeck, loadUniversal, parseBoardContent, setEditing, showKeyboardHelp, useBoards } from './board.ts'
import { PadGrid } from './PadGrid.tsx'
import { pressButton } from './press.ts'
import { SlotEditor } from './SlotEditor.tsx'
import { SlotTile } from './SlotTile.tsx'
import styles from './tapBoard.module.css'

const ERROR_MS = 1600
const FIRING_MS = 180
const DRAGGED = 'application/x-ombrix-tap'

/** One button at a time, for all boards. */
let clipboard: { deck: TapBoardConfig; button: TapBoardButton } | null = null

export default function TapBoardWidget({ widget, inline }: WidgetBodyProps) {
  const { id } = widget
  const { editable } = usePresentation()
  const content = useMemo(() => parseBoardContent(widget.content), [widget.content])
  const isShared = content.scope === 'universal'
  const universal = useBoards((state) => state.universal)
  const error = useBoards((state) => state.universalError)
  const wantsEditing = useBoards(({ editing }) => editing[id])
  const showsHelp = useBoards(({ helpFor }) => helpFor === id)
  const [trail, setTrail] = useState<readonly string[]>([])
  const [edited, setEdited] = useState<number | null>(null)
  const [showsAssistant, setAssistant] = useState(false)
  const [firing, setFiring] = useState<number | null>(null)
  const [over, setOver] = useState<number | null>(null)
  const [errors, setErrors] = useState<Readonly<Record<string, string>>>({})
  const dragged = useRef<number | null>(null)
  useEffect(() => {
    if (isShared) void loadUniversal()
  }, [isShared])

  const deck = isShared ? universal : content.taskDeck
  if (!deck)
    return (
      <WidgetBodyFrame widget={widget} inline={inline}>
        {error && <p role="alert">{error}</p>}
      </WidgetBodyFrame>
    )
  const open = trail.filter((page) => Object.hasOwn(deck.pages, page))
  const pageId = open.at(-1) ?? topPageOf(deck)
  const page = deck.pages[pageId]
  const isEmpty = Object.values(deck.pages).every(({ buttons }) => !Object.keys(buttons).length)
  // A new board is there to be filled.
  const isEditing = editable && (wantsEditing ?? isEmpty)
  const folder = Object.values(deck.pages)
    .flatMap(({ buttons }) => Object.values(buttons))
    .find((button) => button.kind === 'folder' && button.pageId === pageId)

  const put = (slot: number, button: TapBoardButton | null, label: string) =>
    void changeDeck(widget, label, (now) => putButton(now, pageId, slot, button))
  const addFolder = (slot: number, look: Pick<TapBoardButton, 'label' | 'style'>) => {
    const own = newId()
    void changeDeck(widget, 'Add a TapBoard folder', (now) => {
      const next = putButton(now, pageId, slot, { id: newId(), kind: 'folder', pageId: own, ...look })
      return { ...next, pages: { ...next.pages, [own]: { buttons: {} } } }
    })
  }
  const putCopy = (slot: number, from: TapBoardConfig, button: TapBoardButton, label: string) =>
    void changeDeck(widget, label, (now) => {
      const copy = copyButton(from, button)
      const next = putButton(now, pageId, slot, copy.button)
      return { ...next, pages: { ...next.pages, ...copy.pages } }
    })

  const tellError = (slot: number, text: string) => {
    const key = `${pageId} ${slot}`
    setErrors((now) => ({ ...now, [key]: text }))
    setTimeout(() => setErrors(({ [key]: _, ...others }) => others), ERROR_MS)
  }
  const press = async (slot: number, button: TapBoardButton) => {
    if (button.kind === 'folder') return setTrail([...open, button.pageId])
    setFiring(slot)
    setTimeout(() => setFiring(null), FIRING_MS)
    const answer = await pressButton(widget.taskId, button).catch(() => ({ ok: false as const, error: 'The button could not be run.' }))
    if ('wasSeen' in answer && answer.wasSeen) {
      const { unseen: _, ...known } = button
      put(slot, known, 'Change a TapBoard button')
    }
    if (answer.ok || ('cancelled' in answer && answer.cancelled)) return
    tellError(slot, answer.error)
    if ('needsAccessibility' in answer && answer.needsAccessibility) showKeyboardHelp(id)
    else if (!/cancelled/.test(answer.error)) showNotice({ text: answer.error, icon: 'error' }, 6000)
  }
  /** Whoever sets up the first button goes on to the next. */
  const configure = (slot: number) => {
    if (isEditing) setEditing(id, true)
    setEdited(slot)
  }
  const onClick = (slot: number, button: TapBoardButton | null) => {
    if (isEditing) configure(slot)
    else if (button) void press(slot, button)
  }
  const askAssistant = () => {
    setEditing(id, true)
    setAssistant(true)
  }
  const onMenu = (event: MouseEvent, slot: number, button: TapBoardButton | null) => {
    if (!editable) return
    event.preventDefault()
    event.stopPropagation()
    const copy = () => {
      if (button) clipboard = { deck, button }
    }
    openMenu(
      event,
      buildTapBoardButtonMenu(
        { hasButton: !!button, hasClipboard: !!clipboard },
        {
          configure: () => configure(slot),
          addButton: () => configure(slot),
          addFolder: () => addFolder(slot, { label: 'Folder', style: { icon: 'folder', color: DECK_PALETTE[0] } }),
          copy,
          cut() {
            copy()
            put(slot, null, 'Cut a TapBoard button')
          },
          paste: () => clipboard && putCopy(slot, clipboard.deck, clipboard.button, 'Paste a TapBoard button'),
          duplicate() {
            const free = firstEmptySlot(page)
            if (free === null) showNotice({ text: 'This page is full.', icon: 'info' })
            else if (button) putCopy(free, deck, button, 'Duplicate a TapBoard button')
          },
          remove: () => put(slot, null, 'Delete a TapBoard button'),
        },
      ),
    )
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>, slot: number, button: TapBoardButton | null) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return
    if (isEditing && button && (event.key === 'Delete' || event.key === 'Backspace')) {
      event.preventDefault()
      event.stopPropagation()
      return put(slot, null, 'Delete a TapBoard button')
    }
    const grid = event.currentTarget.closest('[data-tapboard-grid]')
    const columns = grid ? getComputedStyle(grid).gridTemplateColumns.split(' ').length : 1
    const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: columns, ArrowUp: -columns }[event.key]
    if (!step) return
    event.preventDefault()
    event.stopPropagation()
    grid?.querySelector<HTMLElement>(`[data-tapboard-slot="${slot + step}"]`)?.focus()
  }
  const onDrop = (event: DragEvent, slot: number) => {
    const from = dragged.current
    setOver(null)
    dragged.current = null
    if (from === null || from === slot) return
    event.preventDefault()
    event.stopPropagation()
    void changeDeck(widget, 'Move a TapBoard button', (now) => {
      const { [from]: moved = null, [slot]: there = null } = now.pages[pageId]?.buttons ?? {}
      return moved ? putButton(putButton(now, pageId, from, there), pageId, slot, moved) : now
    })
  }
  const first = Array.from({ length: GRID_SLOTS }, (_, slot) => slot).find((slot) => isEditing || page?.buttons[slot]) ?? 0

  return (
    <WidgetBodyFrame
      widget={widget}
      inline={inline}
      flush
      aside={
        editable && (
          <span className={styles.tools}>
            {folder && (
              <Button small tone="plain" icon="arrow_back" onClick={() => setTrail(open.slice(0, -1))}>
                {folder.label || 'Folder'}
              </Button>
            )}
            {isEditing && <IconButton small icon="lightbulb" label="Suggest buttons" onClick={askAssistant} />}
            <IconButton small icon="edit" label="Edit buttons" on={isEditing} onClick={() => setEditing(id, !isEditing)} />
          </span>
        )
      }
    >
      {isEmpty && isEditing && <p className={styles.invitation}>Press a field to put a button there.</p>}
      <PadGrid>
        {(slot) => {
          const button = page?.buttons[slot] ?? null
          return (
            <SlotTile
              key={slot}
              slot={slot}
              button={button}
              isEditing={isEditing}
              isEdited={edited === slot}
              isFiring={firing === slot}
              isDraggedOver={over === slot}
              error={errors[`${pageId} ${slot}`]}
              tabIndex={slot === first ? 0 : -1}
              onClick={() => onClick(slot, button)}
              onContextMenu={(event) => onMenu(event, slot, button)}
              onKeyDown={(event) => onKeyDown(event, slot, button)}
              onDragStart={(event) => {
                event.stopPropagation()
                event.dataTransfer.setData(DRAGGED, String(slot))
                event.dataTransfer.effectAllowed = 'move'
                dragged.current = slot
              }}
              onDragOver={(event) => {
                if (dragged.current === null) return
                event.preventDefault()
                event.stopPropagation()
                setOver(slot)
              }}
              onDragLeave={() => setOver(null)}
              onDragEnd={() => {
                dragged.current = null
                setOver(null)
              }}
              onDrop={(event) => onDrop(event, slot)}
            />
          )
        }}
      </PadGrid>
      {edited !== null && (
        <SlotEditor
          place={`${id} ${pageId} ${edited}`}
          slot={edited}
          button={page?.buttons[edited] ?? null}
          deck={deck}
          onCancel={() => setEdited(null)}
          onSave={(button) => {
            setEdited(null)
            put(edited, button, button ? 'Change a TapBoard button' : 'Delete a TapBoard button')
          }}
          onMakeFolder={(label, style) => {
            setEdited(null)
            addFolder(edited, { label, style })
          }}
        />
      )}
      {showsAssistant && <AssistantDialog widget={widget} deck={deck} pageId={pageId} onClose={() => setAssistant(false)} />}
      {showsHelp && <AccessibilityDialog onClose={() => showKeyboardHelp(null)} />}
    </WidgetBodyFrame>
  )
}
