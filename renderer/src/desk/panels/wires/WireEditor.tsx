// A wire that exists: what it does, running it now, what it wrote lately, and taking any of that back.
import { type KeyboardEvent, type RefObject, useEffect, useState } from 'react'
import type { WidgetLink, WidgetLinkPatch, WireRun } from '../../../../../shared/records/widget.ts'
import { formatTimeAgo } from '../../../../../shared/timeAgo.ts'
import { api } from '../../../lib/api/index.ts'
import { flushDrafts } from '../../../lib/drafts.ts'
import { SymbolIcon } from '../../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../../lib/kit/Button.tsx'
import { Check } from '../../../lib/kit/Check.tsx'
import { IconButton } from '../../../lib/kit/IconButton.tsx'
import { Popover } from '../../../lib/kit/Popover.tsx'
import { Segmented } from '../../../lib/kit/Tabs.tsx'
import { useSavedText } from '../../../lib/savedText.ts'
import { useWidget } from '../../../lib/stores/widgets.ts'
import { runWireNow, useWireRunStatusStore } from '../../../lib/stores/wireStatus.ts'
import { useWidgetLinkStore } from '../../../lib/stores/wires.ts'
import { tellNotSaved } from '../../frame/moveWidgets.ts'
import { changeWidget } from '../../menus/objectActions.ts'
import styles from './WirePopover.module.css'
import { recipesFor, WIRE_TYPE_LIST } from './wireTypes.ts'

interface Props {
  anchor: RefObject<Element | null>
  link: WidgetLink
  onClose: () => void
}

const TYPES = WIRE_TYPE_LIST.map(({ type, label, icon }) => ({ value: type, label, icon }))

export function WireEditor({ anchor, link, onClose }: Props) {
  const { id, type, enabled, verb, lastError } = link
  const source = useWidget(link.sourceWidgetId)
  const running = useWireRunStatusStore((state) => id in state.running)
  const error = useWireRunStatusStore((state) => state.errors[id]) ?? lastError
  const { update, remove } = useWidgetLinkStore.getState()
  const change = (patch: WidgetLinkPatch) => update(id, patch).catch(tellNotSaved)
  const unlink = () => {
    onClose()
    remove(id).catch(tellNotSaved)
  }
  const hint = (WIRE_TYPE_LIST.find((entry) => entry.type === type) ?? WIRE_TYPE_LIST[0])?.hint
  return (
    <Popover anchor={anchor} align="center" gap={12} label="Live wire" className={styles.panel} onClose={onClose}>
      <div data-link-popover data-testid="wire-editor">
        <header className={styles.header}>
          <strong>Live wire</strong>
          <IconButton small icon="close" label="Close" onClick={onClose} />
        </header>
        <Segmented label="What the wire does" value={type} options={TYPES} onChange={(next) => void change({ type: next })} />
        <p className={styles.hint}>{hint}</p>
        {type === 'transform' && (
          <Transform {...{ verb, enabled, running, change }} sourceKind={source?.kind ?? ''} run={() => void runWireNow(id)} />
        )}
        {type === 'mirror' && (
          <Check
            label="Keep target mirrored"
            checked={enabled}
            data-testid="wire-enabled"
            onChange={(on) => void change({ enabled: on })}
          />
        )}
        {error && (
          <p className={styles.error} role="alert">
            {error}
          </p>
        )}
        <Activity wireId={id} running={running} />
        <footer className={styles.footer}>
          <Button tone="plain" small icon="link_off" data-testid="wire-unlink" onClick={unlink}>
            Unlink
          </Button>
        </footer>
      </div>
    </Popover>
  )
}

interface TransformProps {
  verb: string
  enabled: boolean
  running: boolean
  sourceKind: string
  change: (patch: WidgetLinkPatch) => Promise<unknown>
  run: () => void
}

function Transform({ verb, enabled, running, sourceKind, change, run }: TransformProps) {
  const { text, type, flush } = useSavedText(verb, (next) => change({ verb: next }))
  const saveAndRun = () => void flush().then(run)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
    event.preventDefault()
    saveAndRun()
  }
  const recipes = recipesFor(sourceKind)
  return (
    <>
      {recipes.length > 0 && (
        <div className={styles.recipes} data-testid="wire-recipes">
          <small>{text.trim() ? 'Recipes' : 'Pick a recipe, or type your own'}</small>
          {recipes.map((recipe) => (
            <Button
              key={recipe.id}
              small
              icon={recipe.icon}
              data-tip={recipe.verb}
              data-testid={`wire-recipe-${recipe.id}`}
              onClick={() => {
                type(recipe.verb)
                saveAndRun()
              }}
            >
              {recipe.label}
            </Button>
          ))}
        </div>
      )}
      <input
        type="text"
        className="zv-field"
        placeholder="e.g. extract action items"
        aria-label="Instruction"
        spellCheck={false}
        data-testid="wire-verb-input"
        value={text}
        onChange={(event) => type(event.target.value)}
        onBlur={() => void flush()}
        onKeyDown={onKeyDown}
      />
      <div className={styles.run}>
        <Button
          small
          icon={running ? 'hourglass_empty' : 'play_arrow'}
          disabled={running || !text.trim()}
          data-testid="wire-run-now"
          onClick={saveAndRun}
        >
          {running ? 'Running…' : 'Run now'}
        </Button>
        <Check label="Auto-run" checked={enabled} data-testid="wire-enabled" onChange={(on) => void change({ enabled: on })} />
      </div>
    </>
  )
}

const MOST = 6
const DONE: Readonly<Record<string, string>> = { mirror: 'Copied from', transform: 'Wrote from', context: 'Delivered from' }

function Activity({ wireId, running }: { wireId: string; running: boolean }) {
  const [runs, setRuns] = useState<readonly WireRun[]>([])
  const [count, setCount] = useState(0)
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after each run and each revert
  useEffect(() => {
    if (running) return
    let left = false
    api.wireRuns.listByWire(wireId, MOST).then(
      (list) => !left && setRuns(list),
      () => {},
    )
    return () => {
      left = true
    }
  }, [wireId, running, count])
  if (!runs.length) return null
  const revert = async ({ targetWidgetId, prevContent }: WireRun) => {
    if (!targetWidgetId) return
    await flushDrafts(targetWidgetId)
    await changeWidget(targetWidgetId, { content: prevContent ?? '' }, 'Revert what a wire wrote')
    setCount((before) => before + 1)
  }
  return (
    <section className={styles.activity} data-testid="wire-activity">
      <small>Recent activity</small>
      <ul>
        {runs.map((run) => (
          <li key={run.id} data-testid={`wire-run-${run.id}`}>
            <SymbolIcon name={run.wireType === 'mirror' ? 'sync' : 'auto_awesome'} size={14} />
            <span>
              {DONE[run.wireType ?? ''] ?? DONE.context} {run.sourceLabel || 'a work widget'} · {formatTimeAgo(run.at)}
              {run.nextContent?.trim() && <q>{run.nextContent.slice(0, 120)}</q>}
            </span>
            <IconButton
              small
              icon="undo"
              label="Revert this write"
              data-tip="Restore the target’s content from just before this write"
              data-testid={`wire-run-revert-${run.id}`}
              onClick={() => void revert(run).catch(tellNotSaved)}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}
