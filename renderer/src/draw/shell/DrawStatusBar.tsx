// The foot of the studio: what is going on, the size of the artboard, and how it is looked at.
import { useRef, useState } from 'react'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { AnchoredPopover, BarGroup } from '../../editorKit/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { ZOOM_PRESETS } from '../commands/view.commands.ts'
import type { DrawEditor } from '../core/editor.ts'
import { commandById } from '../core/registry.ts'
import { commandKeyLabel } from '../keys/keyMap.ts'
import { DrawCommandButton, useDraw } from './controls.tsx'
import styles from './shell.module.css'

export function DrawStatusBar({ editor, onDesk }: { editor: DrawEditor; onDesk: boolean }) {
  const size = useDraw(editor, ({ doc }) => {
    const { w, h } = activeArtboard(doc)
    return `${w} × ${h}`
  })
  return (
    <div className={join(styles.status, !onDesk && styles.clear)} data-testid="draw-status">
      <StatusLine editor={editor} />
      <span data-tip="Active artboard size">{size}</span>
      <span className={styles.grow} />
      <BarGroup label="View" readOnlySafe>
        <DrawCommandButton editor={editor} id="view.grid" label="Show grid" />
        <DrawCommandButton editor={editor} id="view.snap" label="Snap to edges and centres" />
        <i className={styles.line} />
        <DrawCommandButton editor={editor} id="view.zoomOut" label="Zoom out" />
        <DrawZoomMenu editor={editor} />
        <DrawCommandButton editor={editor} id="view.zoomIn" label="Zoom in" />
        <DrawCommandButton editor={editor} id="view.fit" label="Fit artboard in window" />
      </BarGroup>
    </div>
  )
}

function StatusLine({ editor }: { editor: DrawEditor }) {
  const busy = useDraw(editor, (state) => state.busy)
  const status = useDraw(editor, (state) => state.status)
  const text = busy ?? status
  return (
    <span role="status" className={styles.said}>
      {text && (
        <>
          {busy && <SymbolIcon name="progress_activity" size={14} className={styles.turning} />}
          <span data-tip={text}>{text}</span>
          {!busy && <IconButton icon="close" label="Dismiss" small onClick={() => editor.status(null)} />}
        </>
      )}
    </span>
  )
}

const ZOOM_COMMANDS = ['view.zoomIn', 'view.zoomOut', 'sep', 'view.fit', 'view.fitAll', 'view.fitSelection', 'view.actualSize'] as const
const percent = (zoom: number): string => `${Math.round(zoom * 100)}%`
const capital = (text: string | undefined): string | undefined => text && text.charAt(0).toUpperCase() + text.slice(1)

export function DrawZoomMenu({ editor }: { editor: DrawEditor }) {
  const zoom = useDraw(editor, (state) => state.zoom)
  const button = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  const choose = (id: string, argument?: unknown) => {
    setOpen(false)
    editor.run(id, argument)
    editor.ui.focus()
  }
  return (
    <fieldset aria-label="Zoom" className={styles.zoom}>
      <button
        ref={button}
        type="button"
        className={styles.percent}
        data-tip="Zoom"
        aria-haspopup="menu"
        aria-expanded={isOpen}
        data-testid="draw-zoom"
        onClick={() => setOpen(!isOpen)}
      >
        {percent(zoom)}
        <SymbolIcon name="arrow_drop_down" size={16} />
      </button>
      {isOpen && (
        <AnchoredPopover anchor={button.current} onClose={() => setOpen(false)} role="menu" label="Zoom" minWidth={260}>
          <ZoomRows editor={editor} zoom={zoom} onChoose={choose} />
        </AnchoredPopover>
      )}
    </fieldset>
  )
}

function ZoomRows({ editor, onChoose, zoom }: { editor: DrawEditor; zoom: number; onChoose: (id: string, argument?: unknown) => void }) {
  useDraw(editor, (state) => state)
  return (
    <div className={styles.rows}>
      {ZOOM_COMMANDS.map((id) => {
        if (id === 'sep') return <hr key={id} />
        const command = commandById(id)
        if (!command) return null
        const isOff = !(command.enabled?.(editor) ?? true)
        const reason = isOff ? capital(command.disabledReason?.(editor)) : undefined
        return (
          <button
            key={id}
            type="button"
            role="menuitem"
            className={styles.row}
            disabled={isOff}
            data-tip={reason}
            onClick={() => onChoose(id)}
          >
            <SymbolIcon name={command.icon ?? 'zoom_in'} size={16} />
            <span className={styles.words}>
              {command.label}
              {reason && <small>{reason}</small>}
            </span>
            <kbd>{commandKeyLabel(id)}</kbd>
          </button>
        )
      })}
      <hr />
      {ZOOM_PRESETS.map((preset) => {
        const isChosen = Math.abs(zoom - preset) < 1e-6
        return (
          <button
            key={preset}
            type="button"
            role="menuitemradio"
            className={styles.row}
            aria-checked={isChosen}
            onClick={() => onChoose('view.zoomTo', preset)}
          >
            <SymbolIcon name={isChosen ? 'check' : ''} size={16} />
            <span className={styles.words}>{percent(preset)}</span>
          </button>
        )
      })}
    </div>
  )
}
