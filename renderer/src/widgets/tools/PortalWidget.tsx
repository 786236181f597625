// A live look at another desk, or, with wires and no desk, what it gathers.
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { api } from '../../lib/api/index.ts'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { DeskMiniPreview } from '../../lib/widgetPreview/DeskMiniPreview.tsx'
import { replaceContent } from '../kit/contentStep.ts'
import styles from './tools.module.css'

const EVERY_MS = 4000

export function readPortal(content: string): string {
  const read = parseJson(content)
  return isObject(read) && typeof read.targetTaskId === 'string' ? read.targetTaskId : ''
}

/** The widgets of a desk that is not open, read anew as long as somebody looks. */
function useDeskWidgets(deskId: string): readonly Widget[] {
  const [widgets, setWidgets] = useState<readonly Widget[]>([])
  useEffect(() => {
    setWidgets([])
    if (!deskId) return
    let isHere = true
    const read = () => {
      if (document.hidden) return
      api.widgets.listByTask(deskId).then(
        (listed) => isHere && setWidgets(listed),
        () => {},
      )
    }
    read()
    const timer = setInterval(read, EVERY_MS)
    addEventListener('focus', read)
    return () => {
      isHere = false
      clearInterval(timer)
      removeEventListener('focus', read)
    }
  }, [deskId])
  return widgets
}

function useSources(portalId: string): string[] {
  const links = useWidgetLinkStore((state) => state.links)
  const widgets = useWidgetStore((state) => state.widgets)
  const nodes = useNodeStore((state) => state.nodes)
  return links.flatMap(({ sourceWidgetId, targetWidgetId }) => {
    if (targetWidgetId !== portalId) return []
    const source = widgets.find(({ id }) => id === sourceWidgetId)
    if (!source) return 'a source'
    if (source.kind !== 'portal') return source.title || source.kind
    const desk = nodes.find(({ id }) => id === readPortal(source.content))
    return desk?.title || 'a desk'
  })
}

export default function PortalWidget({ widget, inline }: WidgetBodyProps) {
  const target = readPortal(widget.content)
  const sources = useSources(widget.id)
  const nodes = useNodeStore((state) => state.nodes)
  const { editable } = usePresentation()
  const [choosing, setChoosing] = useState(false)
  const desk = nodes.find(({ id }) => id === target)
  const point = (targetTaskId: string) => {
    setChoosing(false)
    void replaceContent(widget, 'Choose the desk', { content: JSON.stringify({ targetTaskId }) })
  }
  const open = () => void useViewStore.getState().goTask(target)
  const gathers = !target && sources.length > 0 && !choosing
  return (
    <WidgetBodyFrame
      widget={widget}
      label={desk?.title || 'Portal'}
      inline={inline}
      aside={
        <>
          {target && sources.length > 0 && (
            <span title={`Also inherits: ${sources.join(', ')}`}>
              <Chip>+{sources.length}</Chip>
            </span>
          )}
          {target && <IconButton small icon="open_in_new" label="Open this desk" onClick={open} />}
          {target && editable && <IconButton small icon="swap_horiz" label="Point at a different desk" onClick={() => point('')} />}
          {gathers && editable && <IconButton small icon="swap_horiz" label="Point at a desk instead" onClick={() => setChoosing(true)} />}
        </>
      }
    >
      {gathers && (
        <div className={styles.gathers}>
          <strong>Rollup</strong>
          <p>
            Combines {sources.length} {sources.length === 1 ? 'source' : 'sources'} into one feed:
          </p>
          {sources.map((label, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two sources may have one name
            <p key={at}>{label}</p>
          ))}
        </div>
      )}
      {target && <Miniature deskId={target} title={desk?.title || 'Untitled desk'} onOpen={open} />}
      {!target && !gathers && <DeskList own={widget.taskId} onPick={editable ? point : undefined} />}
    </WidgetBodyFrame>
  )
}

function Miniature({ deskId, title, onOpen }: { deskId: string; title: string; onOpen(): void }) {
  const widgets = useDeskWidgets(deskId)
  const area = useRef<HTMLButtonElement>(null)
  const [size, setSize] = useState({ width: 0, height: 0 })
  useLayoutEffect(() => {
    const element = area.current
    if (!element) return
    const measure = () => setSize({ width: Math.max(40, element.clientWidth), height: Math.max(40, element.clientHeight) })
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  return (
    <button ref={area} type="button" className={styles.miniature} aria-label={`Open ${title}`} onClick={onOpen}>
      {size.width > 0 && <DeskMiniPreview widgets={widgets} {...size} />}
      <span className={styles.live}>live</span>
    </button>
  )
}

function DeskList({ own, onPick }: { own: string; onPick?: (deskId: string) => void }) {
  const nodes = useNodeStore((state) => state.nodes)
  const desks = listOpenDesks(nodes).filter(({ id }) => id !== own)
  return (
    <div className={styles.desks} data-no-drag>
      <strong>Open a window into another desk</strong>
      {!desks.length && <p>No other desks yet. Create another desk and it'll show up here.</p>}
      {desks.map(({ id, title }) => (
        <Row key={id} icon="desk" label={title || '(untitled desk)'} disabled={!onPick} onClick={() => onPick?.(id)} />
      ))}
    </div>
  )
}
