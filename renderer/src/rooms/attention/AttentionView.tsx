// Focus: everything that needs the user, from every desk, with what is due first.
import { type DragEvent, useEffect, useMemo, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { WorkItem } from '../../../../shared/records/workItem.ts'
import { isLiveWorkItem, isSnoozed } from '../../../../shared/workItems/items.ts'
import {
  detachedItems,
  groupItemsByDueBucket,
  groupItemsByOrigin,
  groupItemsByQueue,
  type ItemGroup,
  matchesWorkItemFilter,
  recentlyClosedItems,
  WORK_ITEM_FILTERS,
} from '../../../../shared/workItems/lists.ts'
import { parseTags } from '../../../../shared/workItems/tags.ts'
import { archiveItem, askAssistantAboutItems, DenseWorkItemRow, snoozeUntilTomorrow, useNow } from '../../focusLists/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { join } from '../../lib/kit/join.ts'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { FindField, findWords } from '../../lib/page/FindField.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { useCaptureConsoleStore } from '../../lib/services/captureConsole.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWorkItemStore } from '../../lib/stores/workItems.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { AttentionSection } from './AttentionSection.tsx'
import styles from './AttentionView.module.css'
import { ItemContextChips } from './ItemContextChips.tsx'
import { openItemMenu } from './itemMoves.ts'
import { lassoSelect } from './lasso.ts'
import { Nudges } from './Nudges.tsx'

type Grouping = 'queue' | 'due' | 'origin'
const GROUPINGS: { value: Grouping; label: string }[] = [
  { value: 'queue', label: 'Group: What it asks' },
  { value: 'due', label: 'Group: When it is due' },
  { value: 'origin', label: 'Group: Who raised it' },
]
/**
 * All three take the same arguments and return sections of the same shape, so the view picks one
 * by key and draws the result without knowing which it was.
 */
const group: Record<Grouping, (items: readonly WorkItem[], now: number) => ItemGroup[]> = {
  queue: groupItemsByQueue,
  due: groupItemsByDueBucket,
  origin: groupItemsByOrigin,
}

/**
 * The order matters: matching tasks that are merely snoozed explain the empty list better than the
 * search or the filter does, so they are named first, even during a search.
 */
function whyNothing(filter: string, sought: string, isSnoozedOnly: boolean): string {
  if (isSnoozedOnly) return 'What belongs here is snoozed.'
  if (sought) return 'No task of this list has these words.'
  return filter === 'open' ? 'Whatever you capture, and whatever others ask of you, comes here.' : 'Other filters may show more.'
}

/**
 * Holds the state that outlives a single section: filter, search, folds, selection and the items
 * being dragged. Items pass the filter and tag, then the search, and are then grouped into
 * sections; snoozed ones and those whose desk is gone are gathered beside them. The sections get
 * one shared set of props and call back into `drawItem`, so selecting and dragging work the same
 * way in each of them.
 */
export default function AttentionView() {
  const given = useViewStore(({ view }) => (view.kind === 'attention' ? view.filter : undefined))
  const items = useWorkItemStore((state) => state.items)
  const loaded = useWorkItemStore((state) => state.loaded)
  const allNodes = useNodeStore((state) => state.nodes)
  const nodes = useMemo(() => new Map(allNodes.map((node) => [node.id, node])), [allNodes])
  const now = useNow()
  const [filter, setFilter] = useState<string>(given ?? 'open')
  const [grouping, setGrouping] = useState<Grouping>('queue')
  const [tag, setTag] = useState<string | null>(null)
  const [sought, setSought] = useState('')
  const [folded, setFolded] = useState<ReadonlySet<string>>(new Set())
  const [isSelecting, setSelecting] = useState(false)
  const [chosen, setChosen] = useState<readonly string[]>([])
  // Kept here and not in a section, because a drag begins in one section and may end in another,
  // and each must know what is being carried.
  const [dragged, setDragged] = useState<readonly string[]>([])
  // The view can ask for another filter while this component stays mounted, and the initial state
  // alone would miss that. It runs only when the requested filter changes, so a filter picked by
  // the user stands until then.
  useEffect(() => setFilter(given ?? 'open'), [given])

  // One pass yields three lists: `offered` by filter and tag, whose length the search field shows;
  // `found`, those of them with the words sought; and `asleep`, the snoozed ones, soonest to wake
  // first.
  const { offered, found, asleep } = useMemo(() => {
    const isSought = findWords(sought)
    const isOffered = (item: WorkItem) => matchesWorkItemFilter(item, filter, now) && (!tag || parseTags(item.tags).includes(tag))
    const offered = items.filter(isOffered)
    // A snoozed item is tested through a copy without its snooze, to learn whether it would belong
    // to this filter if it were awake. The copy serves the test only; the list keeps the item
    // itself.
    const asleep = items.filter(
      (item) => isLiveWorkItem(item) && isSnoozed(item, now) && isOffered({ ...item, snoozeUntil: null }) && isSought(item.title),
    )
    return {
      offered,
      found: offered.filter(({ title }) => isSought(title)),
      asleep: asleep.sort((a, b) => (a.snoozeUntil ?? 0) - (b.snoozeUntil ?? 0)),
    }
  }, [items, filter, tag, sought, now])
  // The closed filter ignores the grouping and makes a single section. It returns no section when
  // nothing was found, so no empty heading is left standing.
  const sections = useMemo((): ItemGroup[] => {
    if (filter !== 'closed-7d') return group[grouping](found, now)
    return found.length ? [{ queue: 'closed', label: 'Closed in the last 7 days', items: recentlyClosedItems(found, now) }] : []
  }, [found, filter, grouping, now])
  // Taken from all items and not from `found`, hence only for the plain open list: with a tag or a
  // search set, this section would show items that do not match.
  const homeless = useMemo(() => (filter === 'open' && !tag && !sought ? detachedItems(items) : []), [items, filter, tag, sought])
  const [showsAsleep, setShowsAsleep] = useState(false)
  // Everything the view offers at present, which decides on the empty state and the Select button.
  // Snoozed items count only while their section is unfolded.
  const shown = [...found, ...homeless, ...(showsAsleep ? asleep : [])]
  // The chosen ids are checked against the current lists. An id that a new filter or search has
  // taken out stays in `chosen`, but is neither counted nor changed by the toolbar.
  const selected = shown.filter(({ id }) => chosen.includes(id))

  const toggle = (id: string) => setChosen(chosen.includes(id) ? chosen.filter((one) => one !== id) : [...chosen, id])
  // Always makes a new set, since React would not notice a change inside the old one. `delete`
  // returns false when the key was absent, and that is when it is added.
  const fold = (key: string) => {
    const next = new Set(folded)
    if (!next.delete(key)) next.add(key)
    setFolded(next)
  }
  // The choice is cleared together with the mode. Ids left behind would still be marked, and
  // dragging one of them would carry the others along.
  const endSelection = () => {
    setSelecting(false)
    setChosen([])
  }
  // Changes the selected items one after another inside one undo batch. `selected` is the list of
  // the render in which the button was pressed, so items that leave the view as they change do not
  // disturb the loop. If a change fails, those after it are not tried, but the batch is still
  // closed and the selection ended before the error goes on to the caller.
  const forAll = async (label: string, change: (item: WorkItem) => Promise<void>) => {
    const { beginBatch, endBatch } = useUndoStore.getState()
    beginBatch()
    try {
      for (const item of selected) await change(item)
    } finally {
      endBatch(`${label} ${counted(selected.length, 'task')}`)
      endSelection()
    }
  }

  // Draws one item for whichever section asks. `inDesk` tells the chips whether the item already
  // stands below the header of its desk.
  const drawItem = (item: WorkItem, inDesk: boolean) => {
    const isChosen = chosen.includes(item.id)
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the buttons in the row do the same from the keyboard
      <div
        className={join(styles.item, isChosen && styles.chosen)}
        data-item-row={item.id}
        draggable={grouping === 'queue'}
        onDragStart={(event: DragEvent) => {
          event.dataTransfer.effectAllowed = 'move'
          // Dragging a chosen item takes the whole selection along, any other only itself: with a
          // and b chosen, dragging a carries both, dragging c carries c alone.
          setDragged(isChosen ? chosen : [item.id])
        }}
        onDragEnd={() => setDragged([])}
        onContextMenuCapture={(event) => openItemMenu(event, item)}
        onClickCapture={(event) => {
          // While selecting, a press anywhere on the item toggles it. This runs in the capture
          // phase and stops the event, so the buttons within the row do not act as well. The
          // checkbox is let through, because it toggles by its own onChange.
          if (!isSelecting || (event.target as Element).closest('input')) return
          event.stopPropagation()
          toggle(item.id)
        }}
      >
        {isSelecting && <Check round aria-label={item.title} checked={isChosen} onChange={() => toggle(item.id)} />}
        <div>
          <DenseWorkItemRow item={item} now={now} />
          <ItemContextChips item={item} now={now} nodes={nodes} inDesk={inDesk} tag={tag} onTag={setTag} />
        </div>
      </div>
    )
  }
  // Goes to the queue sections, the one for lost desks and the snoozed one alike. The last two are
  // drawn with `byQueue` false: their items can be dragged out while the view is grouped by queue,
  // but nothing can be dropped into them.
  const sectionProps = {
    now,
    nodes,
    folded,
    onFold: fold,
    dragged,
    drawItem,
  }
  // When nothing is shown, the skeleton stands until the item store has loaded, so the page does
  // not claim that nothing needs the user before that is known.
  return (
    <div className={styles.page}>
      <PageHeader
        title="Focus"
        subtitle="What needs you, from every desk."
        actions={
          <Button tone="primary" icon="add" onClick={() => useCaptureConsoleStore.getState().openConsole()}>
            Capture a thought
          </Button>
        }
      />
      {isSelecting ? (
        <div className={styles.bar} role="toolbar" aria-label="Selected items">
          <b>{selected.length} selected</b>
          <Button tone="plain" small icon="snooze" disabled={!selected.length} onClick={() => forAll('Snooze', snoozeUntilTomorrow)}>
            Snooze until tomorrow
          </Button>
          <Button tone="plain" small icon="auto_awesome" disabled={!selected.length} onClick={() => askAssistantAboutItems(selected)}>
            Ask OmbrixAssist
          </Button>
          <Button tone="plain" small icon="archive" disabled={!selected.length} onClick={() => forAll('Archive', archiveItem)}>
            Archive
          </Button>
          {/* "Done" would say that the chosen tasks are. */}
          <Button small onClick={endSelection}>
            Stop selecting
          </Button>
        </div>
      ) : (
        <div className={styles.controls}>
          <Segmented
            label="Show"
            value={filter}
            options={WORK_ITEM_FILTERS.map(({ id, label }) => ({ value: id as string, label }))}
            onChange={setFilter}
          />
          <SelectField
            aria-label="Group by"
            value={grouping}
            options={GROUPINGS}
            onChange={(value) => setGrouping(GROUPINGS.find((one) => one.value === value)?.value ?? 'queue')}
          />
          <FindField among={offered.length} label="Search tasks" value={sought} onChange={setSought} />
          {tag && (
            <Button tone="soft" small icon="close" onClick={() => setTag(null)}>
              {tag}
            </Button>
          )}
          {shown.length > 0 && (
            <Button tone="plain" icon="check_circle" data-tip="Or draw a frame with Shift held" onClick={() => setSelecting(true)}>
              Select
            </Button>
          )}
        </div>
      )}
      {filter === 'open' && !tag && !sought && <Nudges nodes={allNodes} now={now} />}
      <div
        className={styles.sections}
        onPointerDown={(event) =>
          lassoSelect(event, {
            base: chosen,
            className: styles.lasso,
            // The ids given replace the choice as a whole, so whatever should survive from `base`
            // has to be among them. A frame that catches nothing does not switch the selection
            // mode on, and it does not end one that is already running.
            select(ids) {
              setChosen(ids)
              if (ids.length) setSelecting(true)
            },
          })
        }
      >
        {sections.map((section) => (
          <AttentionSection
            key={section.queue}
            section={section}
            byQueue={grouping === 'queue' && filter !== 'closed-7d'}
            {...sectionProps}
          />
        ))}
        {homeless.length > 0 && (
          <AttentionSection
            section={{ queue: 'detached', label: 'Their desk is gone', items: homeless }}
            byQueue={false}
            {...sectionProps}
          />
        )}
        {asleep.length > 0 && showsAsleep && (
          <AttentionSection section={{ queue: 'snoozed', label: 'Snoozed', items: asleep }} byQueue={false} {...sectionProps} />
        )}
      </div>
      {asleep.length > 0 && (
        <Button tone="plain" small icon="snooze" aria-expanded={showsAsleep} onClick={() => setShowsAsleep(!showsAsleep)}>
          {showsAsleep ? 'Hide what is snoozed' : `${asleep.length} snoozed`}
        </Button>
      )}
      {!shown.length &&
        (loaded ? (
          <EmptyState className={styles.empty} icon="notifications" title="Nothing needs you here">
            {whyNothing(filter, sought, asleep.length > 0)}
          </EmptyState>
        ) : (
          <Skeleton lines={5} />
        ))}
    </div>
  )
}
