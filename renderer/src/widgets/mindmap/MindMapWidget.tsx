// A tree of ideas that is typed, pasted, and grown with the model's proposals.
import { type ClipboardEvent, type KeyboardEvent, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import {
  findIdea,
  isUnnamed,
  type MindMapContent,
  type MindMapNode,
  newIdea,
  pathToIdea,
  readMindMapContent,
  replaceIdea,
} from '../../../../shared/mindmap/content.ts'
import { outlineHtml, outlineText, parseOutlineText } from '../../../../shared/mindmap/outline.ts'
import type { Outline } from '../../../../shared/widgetContent/mindmap.ts'
import { api } from '../../lib/api/index.ts'
import { quitKeys } from '../../lib/computerWords.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { isEditableTarget } from '../../lib/widgetFrame/bodyHelpers.ts'
import { useOuterFrame, usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import type { WidgetKindEntry } from '../../lib/widgetKinds.ts'
import { focusFresh } from '../kit/focusFresh.ts'
import { buildMindMapNodeMenu } from '../kit/menus.ts'
import { mergeElements } from '../kit/mergeEdits.ts'
import { useDraft } from '../kit/useDraft.ts'
import { AgentCreationWizard } from './AgentCreationWizard.tsx'
import { AgentList } from './AgentList.tsx'
import { deskFromIdea, openCanvas } from './canvas.ts'
import { addIdeas, choose, editIdea, recordRename, removeBranch, useChoices, withChoice } from './edits.ts'
import { IdeaPanel } from './IdeaPanel.tsx'
import { type IdeaHandlers, IdeaTree } from './IdeaTree.tsx'
import styles from './mindmap.module.css'
import { MindMapToolPicker } from './ToolPicker.tsx'
import { type Busy, useIdeaAgents } from './useIdeaAgents.ts'

const FORM = { read: readMindMapContent, write: (map: MindMapContent) => JSON.stringify(map), merge: mergeElements }
const MOST_CRUMB = 22
const messageOf = (error: unknown) => (error instanceof Error && error.message) || String(error)
const fromOutline = ({ label, children = [] }: Outline): MindMapNode => newIdea(label, { children: children.map(fromOutline) })

/** Scrolls the map alone: the browser's own way would move the desk as well. */
function bringIntoView(surface: HTMLElement | null, id: string) {
  const idea = document.getElementById(`idea-${id}`)
  if (!surface || !idea?.parentElement) return
  const top = idea.offsetTop + idea.parentElement.offsetTop
  const { scrollTop, scrollLeft, clientHeight, clientWidth } = surface
  if (top < scrollTop || top + idea.offsetHeight > scrollTop + clientHeight)
    surface.scrollTop = top - (clientHeight - idea.offsetHeight) / 2
  const isBeside = idea.offsetLeft < scrollLeft || idea.offsetLeft + idea.offsetWidth > scrollLeft + clientWidth
  if (isBeside) surface.scrollLeft = idea.offsetLeft - (clientWidth - idea.offsetWidth) / 2
}

export default function MindMapWidget({ widget, inline }: WidgetBodyProps) {
  const { editable, surface: place } = usePresentation()
  const outer = useOuterFrame()
  const [stored, write, flush] = useDraft(widget, FORM)
  const [first] = useState(stored)
  const map = withChoice(stored, useChoices((choices) => choices[widget.id]) ?? first)
  const change = (next: (now: MindMapContent) => MindMapContent) =>
    write((now) => {
      const after = next(withChoice(now, useChoices.getState()[widget.id] ?? first))
      choose(widget.id, after)
      return after
    })
  const [busy, setBusy] = useState<Busy>(null)
  const [error, setError] = useState<string | null>(null)
  const [open, setOpen] = useState<'tools' | 'agent' | null>(null)
  const surface = useRef<HTMLDivElement>(null)
  const labelField = useRef<HTMLTextAreaElement>(null)
  /** Whose words were just ended by a key: what is typed then is the next idea, not its new name. */
  const written = useRef<string | null>(null)
  const { root, viewRootId } = map
  // On a slide or a page it is shown whole, whatever somebody works at on the desk.
  const selectedId = editable || place === 'desk' ? map.selectedId : null
  const selected = findIdea(root, selectedId)
  const trail = pathToIdea(root, viewRootId)
  const top = trail.at(-1) ?? root

  // biome-ignore lint/correctness/useExhaustiveDependencies: an idea grows with its label
  useLayoutEffect(() => bringIntoView(surface.current, selectedId ?? top.id), [selectedId, top.id, selected?.label])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only when it is put on the desk
  useEffect(() => {
    if (isUnnamed(root) && !root.children.length) focusFresh(widget, labelField.current)
  }, [])

  const edit = (next: Parameters<typeof change>[0]) => {
    change(next)
    void flush()
  }
  const agents = useIdeaAgents({ map, change: edit, busy, setBusy, setError })
  const patchIdea = (id: string, patch: (idea: MindMapNode) => Partial<MindMapNode>) =>
    change((now) => ({ ...now, root: replaceIdea(now.root, id, (idea) => ({ ...idea, ...patch(idea) })) }))
  const select = (id: string | null) => {
    written.current = null
    change((now) => ({ ...now, selectedId: id }))
  }
  const zoomTo = (id: string) => edit((now) => ({ ...now, selectedId: id, viewRootId: id }))
  const addIdea = (parentId: string) => addIdeas(widget.id, map, edit, parentId, [newIdea()], 'Add idea')
  const add = (parentId: string) => {
    // Its field has to be there for the very next letter.
    flushSync(() => addIdea(parentId))
    labelField.current?.select()
  }
  const remove = (id: string, word: 'Delete' | 'Cut' = 'Delete') => removeBranch(widget.id, map, edit, id, word)

  function decide(parentId: string, ids: readonly string[], areWanted: boolean) {
    let rejected: MindMapNode[] = []
    const split = (ideas: readonly MindMapNode[]) =>
      [true, false].map((is) => ideas.filter(({ id }) => ids.includes(id) === is)) as [MindMapNode[], MindMapNode[]]
    const settle = ({ children, pendingChildren }: MindMapNode) => {
      const [decided, left] = split(pendingChildren)
      rejected = decided
      return { pendingChildren: left, ...(areWanted && { children: [...children, ...decided] }) }
    }
    const ask = ({ children, pendingChildren }: MindMapNode) => {
      const [accepted, others] = split(children)
      return { pendingChildren: [...pendingChildren, ...(areWanted ? accepted : rejected)], children: others }
    }
    const many = ids.length > 1 ? `${ids.length} ideas` : 'an idea'
    editIdea(widget.id, edit, parentId, `${areWanted ? 'Accept' : 'Reject'} ${many}`, settle, ask)
  }

  async function expand(id: string) {
    const path = pathToIdea(root, id)
    const idea = path.at(-1)
    if (!idea || busy) return
    setBusy('expand')
    setError(null)
    try {
      const rootPath = path.slice(0, -1).map(({ label }) => label)
      const answer = await api.mindmap.expand({ rootPath, nodeLabel: idea.label, nodeKind: idea.kind })
      if (!answer.ok) return setError(answer.error)
      const proposed = answer.children.map(({ label, ...more }) => newIdea(label, more))
      // An idea that was deleted meanwhile is not found, and nothing happens.
      patchIdea(id, ({ pendingChildren }) => ({ pendingChildren: [...pendingChildren, ...proposed] }))
      void flush()
    } catch (fault) {
      setError(`Expand unavailable: ${messageOf(fault)}. Quit OmbrixDesk${quitKeys} and reopen if you just shipped new code.`)
    } finally {
      setBusy(null)
    }
  }

  async function withDesk(missing: string, failure: string, use: (deskId: string) => Promise<unknown>) {
    const { activeTaskId } = useNodeStore.getState()
    setError(null)
    if (!activeTaskId) return setError(missing)
    await use(activeTaskId).catch((fault: unknown) => setError(`${failure}: ${messageOf(fault)}`))
  }
  const showCanvas = (id: string) => {
    const path = pathToIdea(root, id)
    const idea = path.at(-1)
    if (!idea) return
    const show = (deskId: string) => openCanvas(deskId, idea, path.slice(0, -1), widget.id)
    if (idea.taskId && useNodeStore.getState().nodes.some((node) => node.id === idea.taskId)) return show(idea.taskId)
    void withDesk('Open a desk first — the canvas of an idea belongs to one.', 'Could not open node canvas', async (parentId) => {
      const taskId = await deskFromIdea(idea, parentId)
      patchIdea(id, () => ({ taskId, kind: 'task' }))
      await flush()
      show(taskId)
    })
  }
  const toTask = (idea: MindMapNode) =>
    void withDesk('Open a desk before converting — a new task belongs to one.', 'Could not create task', async (parentId) => {
      const { beginBatch, endBatch } = useUndoStore.getState()
      beginBatch()
      try {
        await deskFromIdea(idea, parentId)
        const { kind } = idea
        editIdea(
          widget.id,
          change,
          idea.id,
          'Change the kind of an idea',
          () => ({ kind: 'task' }),
          () => ({ kind }),
        )
        await flush()
      } finally {
        endBatch('Convert an idea to a task')
      }
    })
  const attach = (idea: MindMapNode, entry: WidgetKindEntry) => {
    setOpen(null)
    const { kind, label, defaultContent: content, defaultWidth: width, defaultHeight: height } = entry
    const place = { x: widget.x + widget.width + 24, y: widget.y + idea.attachedWidgetIds.length * (height + 16), width, height }
    const missing = 'Open a desk before adding tools — work widgets stand on one.'
    void withDesk(missing, 'Could not attach tool', async (taskId) => {
      const { create, setActive, setFocused } = useWidgetStore.getState()
      const made = await create({ taskId, kind, title: `${idea.label} · ${label}`, content, ...place })
      // It takes the keyboard, so it must be in sight: the map in full view would cover it.
      setActive(made.id)
      setFocused(null)
      patchIdea(idea.id, ({ attachedWidgetIds }) => ({ attachedWidgetIds: [...attachedWidgetIds, made.id] }))
      await flush()
    })
  }

  // The drawn ideas keep one object of handlers, which reaches what is current through this.
  const current: IdeaHandlers = {
    select(id) {
      select(id)
      surface.current?.focus({ preventScroll: true })
    },
    zoomTo,
    openMenu(event, id, pendingParentId) {
      event.preventDefault()
      event.stopPropagation()
      if (!editable) return
      if (pendingParentId === null) select(id)
      const state = { pending: pendingParentId !== null, isRoot: id === root.id, isViewRoot: id === top.id, busy: busy !== null }
      const settle = (isWanted: boolean) => () => pendingParentId !== null && decide(pendingParentId, [id], isWanted)
      const rows = buildMindMapNodeMenu(state, {
        accept: settle(true),
        reject: settle(false),
        addChild: () => add(id),
        addSibling: () => add(pathToIdea(root, id).at(-2)?.id ?? root.id),
        zoomIn: () => zoomTo(id),
        expand: () => expand(id),
        remove: () => remove(id),
      })
      openMenu(event, rows)
    },
    decide: (parentId, id, isWanted) => decide(parentId, [id], isWanted),
    openCanvas: showCanvas,
  }
  const newest = useRef(current)
  newest.current = current
  const handlers = useMemo<IdeaHandlers>(
    () => ({
      select: (...given) => newest.current.select(...given),
      zoomTo: (...given) => newest.current.zoomTo(...given),
      openMenu: (...given) => newest.current.openMenu(...given),
      decide: (...given) => newest.current.decide(...given),
      openCanvas: (...given) => newest.current.openCanvas(...given),
    }),
    [],
  )

  function onKeyDown(event: KeyboardEvent) {
    if (event.target !== surface.current || !selected) return
    // The clipboard's own events follow these keys; the desk would copy the whole widget.
    if ((event.ctrlKey || event.metaKey) && 'cxv'.includes(event.key.toLowerCase())) return event.stopPropagation()
    if (event.ctrlKey || event.metaKey || event.altKey) return
    const parent = pathToIdea(top, selected.id).at(-2)
    const beside = (by: number) => parent?.children[parent.children.indexOf(selected) + by]
    const steps: Record<string, () => MindMapNode | undefined> = {
      ArrowLeft: () => parent,
      ArrowRight: () => selected.children[0],
      ArrowUp: () => beside(-1),
      ArrowDown: () => beside(1),
    }
    const step = steps[event.key]
    if (step) {
      const next = step()
      if (next) select(next.id)
    } else if (!editable) return
    else if (event.key === 'Delete' || event.key === 'Backspace') remove(selected.id)
    else if (event.key === 'Enter') labelField.current?.select()
    else if (event.key.length === 1 && event.key !== ' ') {
      const isTakenBack = written.current !== null && !findIdea(root, written.current)
      // Its field has to be there for this very key. Whoever took the last idea back has not chosen the one above it.
      if (isTakenBack) flushSync(() => addIdea(selected.id))
      else if (written.current === selected.id) flushSync(() => addIdea(parent?.id ?? selected.id))
      // What is typed now replaces the label.
      labelField.current?.select()
      return event.stopPropagation()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  function onCopy(event: ClipboardEvent, isCut: boolean) {
    if (isEditableTarget(event.target) || !selected) return
    event.preventDefault()
    event.stopPropagation()
    event.clipboardData.setData('text/plain', outlineText(selected))
    event.clipboardData.setData('text/html', outlineHtml(selected))
    if (isCut && editable) remove(selected.id, 'Cut')
  }
  function onPaste(event: ClipboardEvent) {
    if (isEditableTarget(event.target) || !editable) return
    event.preventDefault()
    event.stopPropagation()
    const ideas = parseOutlineText(event.clipboardData.getData('text/plain')).map(fromOutline)
    const [first] = ideas
    if (!first) return
    addIdeas(
      widget.id,
      map,
      edit,
      selected?.id ?? root.id,
      ideas,
      ideas.length > 1 ? `Paste ${ideas.length} ideas` : `Paste “${first.label}”`,
    )
  }

  return (
    <WidgetBodyFrame widget={widget} label="Mind map" inline={inline} flush>
      <div className={styles.map}>
        <div
          ref={surface}
          role="tree"
          aria-label="Ideas"
          tabIndex={0}
          aria-activedescendant={selected ? `idea-${selected.id}` : undefined}
          className={styles.surface}
          data-testid="mindmap-surface"
          onKeyDown={onKeyDown}
          onCopy={(event) => onCopy(event, false)}
          onCut={(event) => onCopy(event, true)}
          onPaste={onPaste}
          onContextMenu={(event) => outer?.openMenu(event)}
        >
          {trail.length > 1 && (
            <nav className={styles.trail} aria-label="Where this branch is">
              {trail.map(({ id, label }, at) => {
                const short = label.length > MOST_CRUMB ? `${label.slice(0, MOST_CRUMB - 1)}…` : label || 'Untitled'
                return at < trail.length - 1 ? (
                  <button key={id} type="button" onClick={() => edit((now) => ({ ...now, viewRootId: id }))}>
                    {short}
                  </button>
                ) : (
                  <span key={id}>{short}</span>
                )
              })}
            </nav>
          )}
          <IdeaTree top={top} selectedId={selectedId} handlers={handlers} />
        </div>
        {editable && selected && (
          <IdeaPanel
            key={selected.id}
            idea={selected}
            isRoot={selected.id === root.id}
            busy={busy}
            error={error}
            labelField={labelField}
            onRename={() => recordRename(widget.id, selected)}
            onLabel={(label) => patchIdea(selected.id, () => ({ label }))}
            onKind={(kind) => {
              const before = selected.kind
              editIdea(
                widget.id,
                edit,
                selected.id,
                'Change the kind of an idea',
                () => ({ kind }),
                () => ({ kind: before }),
              )
            }}
            onDetach={(attached) => {
              const without = ({ attachedWidgetIds }: MindMapNode) => attachedWidgetIds.filter((id) => id !== attached)
              editIdea(
                widget.id,
                edit,
                selected.id,
                'Detach a tool',
                (idea) => ({ attachedWidgetIds: without(idea) }),
                (idea) => ({ attachedWidgetIds: [...without(idea), attached] }),
              )
            }}
            onDecideAll={(areWanted) =>
              decide(
                selected.id,
                selected.pendingChildren.map(({ id }) => id),
                areWanted,
              )
            }
            onDone={() => {
              written.current = isUnnamed(selected) ? null : selected.id
              surface.current?.focus({ preventScroll: true })
            }}
            onClose={() => select(null)}
            agents={<AgentList ideaId={selected.id} agents={agents} busy={busy} onNew={() => setOpen('agent')} />}
            actions={{
              addChild: () => add(selected.id),
              expand: () => void expand(selected.id),
              attach: () => setOpen('tools'),
              openCanvas: () => showCanvas(selected.id),
              toTask: () => toTask(selected),
            }}
          />
        )}
      </div>
      {open === 'tools' && selected && <MindMapToolPicker onPick={(entry) => attach(selected, entry)} onClose={() => setOpen(null)} />}
      {open === 'agent' && selected && (
        <AgentCreationWizard
          path={pathToIdea(root, selected.id).map(({ label }) => label)}
          onCreated={(slug) => {
            agents.addMade(selected.id, slug)
            setOpen(null)
          }}
          onClose={() => setOpen(null)}
        />
      )}
    </WidgetBodyFrame>
  )
}
