// Every desk of every room in one list, by what is due.
import { useEffect, useMemo, useState } from 'react'
import type { EnergyLevel } from '../../../../shared/records/focus.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { useNow } from '../../focusLists/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { findWords } from '../../lib/page/FindField.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { VirtualRows } from '../../lib/page/VirtualRows.tsx'
import { listDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { AllDesksRow } from './AllDesksRow.tsx'
import styles from './AllDesksView.module.css'
import { BUCKETS, type DeskBucket, type DeskSort, inDeskBucket, SORTS, sortDesks } from './deskBuckets.ts'

/**
 * Used twice: for the segments above the list and for the heading of an empty bucket. The Record
 * type makes a new entry in `BUCKETS` a type error until it is named here.
 */
const BUCKET_NAMES: Record<DeskBucket, [label: string, icon: string]> = {
  today: ['Today', 'today'],
  overdue: ['Overdue', 'warning'],
  upcoming: ['Upcoming', 'event_upcoming'],
  open: ['Open', 'desk'],
  done: ['Done', 'task_alt'],
}
const SORT_NAMES: Record<DeskSort, string> = {
  smart: 'What comes next',
  energy: 'My energy',
  due: 'Due date',
  updated: 'Last change',
  alpha: 'Name',
}
const NOTHING: Record<DeskBucket, string> = {
  today: "Nothing due today, nothing overdue, nothing in progress. You're caught up.",
  overdue: 'Nothing overdue. Sweet.',
  upcoming: 'Nothing in the next 7 days.',
  done: 'Nothing completed yet. When you finish tasks they show up here.',
  open: 'No open desks yet.',
}

/**
 * Asks once, when the view mounts. The level is null while the answer is pending, when there is no
 * entry and when the call fails; `sortDesks` then treats every desk as equally fitting, so "My
 * energy" gives the same order as "What comes next".
 */
function useEnergy(): EnergyLevel | null {
  const [level, setLevel] = useState<EnergyLevel | null>(null)
  useEffect(() => {
    api.energy
      .current()
      .then((entry) => setLevel(entry?.level ?? null))
      .catch((error: unknown) => console.warn('[desks] the energy level could not be read', error))
  }, [])
  return level
}

/**
 * Data narrows in steps: all nodes, then the desks among them with a count for each bucket, then
 * those that match the search, then those of the chosen bucket in the chosen order. Each step is
 * memoized on its own inputs, so typing does not count again and a new sort does not search again.
 * Counts come from before the search, so the numbers on the segments stand still while the user
 * types.
 */
export default function AllDesksView() {
  const nodes = useNodeStore((state) => state.nodes)
  const energy = useEnergy()
  const [bucket, setBucket] = useState<DeskBucket>('today')
  const [sort, setSort] = useState<DeskSort>('smart')
  const [search, setSearch] = useState('')
  // Kept as state and not as a ref: the element exists only after the first render, and setting it
  // causes the second one, in which `VirtualRows` gets its scroller.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null)

  const now = useNow()
  // Buckets overlap, so the counts do not add up to the number of desks. An overdue desk, for
  // instance, counts under today, overdue and open.
  const { desks, counts } = useMemo(() => {
    const all = listDesks(nodes)
    const count = (key: DeskBucket) => all.filter((desk) => inDeskBucket(desk, key, now)).length
    return { desks: all, counts: Object.fromEntries(BUCKETS.map((key) => [key, count(key)])) as Record<DeskBucket, number> }
  }, [nodes, now])
  // Kept apart from the bucket filter because the empty state needs the matches of the other
  // buckets too, to offer a place where the search does find something.
  const found = useMemo(() => {
    const isSought = findWords(search)
    return desks.filter(({ title, description }) => isSought(`${title} ${description}`))
  }, [desks, search])
  const shown = useMemo(
    () =>
      sortDesks(
        found.filter((desk) => inDeskBucket(desk, bucket, now)),
        sort,
        now,
        energy,
      ),
    [found, bucket, sort, energy, now],
  )
  // Holds every node and not just the desks, because the path in a row climbs through rooms.
  const parents = useMemo(() => new Map(nodes.map((node): [string, Node] => [node.id, node])), [nodes])
  // Open and done do not overlap, and today, overdue and upcoming are all parts of open, so these
  // two are enough. Parked desks are in neither and are left out of the total.
  const total = counts.open + counts.done

  return (
    <div ref={setScroller} className={styles.page}>
      <PageHeader title="All desks" subtitle="Every desk across every room. Tasks live in Focus." />
      <div className={styles.controls}>
        <Segmented
          label="Which desks"
          value={bucket}
          options={BUCKETS.map((key) => ({
            value: key,
            label: `${BUCKET_NAMES[key][0]} ${counts[key] || ''}`.trimEnd(),
            icon: BUCKET_NAMES[key][1],
          }))}
          onChange={setBucket}
        />
        <input
          type="search"
          className="zv-field"
          placeholder="Search desks…"
          aria-label="Search desks"
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
        <SelectField
          aria-label="Sort"
          value={sort}
          options={SORTS.map((key) => ({ value: key, label: `Sort: ${SORT_NAMES[key]}` }))}
          onChange={(key) => setSort(SORTS.find((one) => one === key) ?? 'smart')}
        />
      </div>
      {shown.length ? (
        <>
          <div className={styles.list}>
            <VirtualRows
              scroller={scroller}
              rows={shown.map((desk) => ({
                key: desk.id,
                height: 56,
                draw: () => <AllDesksRow desk={desk} parents={parents} />,
              }))}
            />
          </div>
          <p className={styles.caption}>
            {shown.length} of {total} desk{shown.length === 1 ? '' : 's'} shown
          </p>
        </>
      ) : (
        <AllDesksEmptyState
          bucket={bucket}
          search={search.trim()}
          elsewhere={(['open', 'done'] as const).find((key) => found.some((desk) => inDeskBucket(desk, key, now)))}
          onShow={setBucket}
        />
      )}
    </div>
  )
}

/**
 * The caller passes `search` already trimmed, so a field with only spaces counts as no search.
 */
interface EmptyProps {
  bucket: DeskBucket
  search: string
  /** Where there are desks that match. */
  elsewhere: DeskBucket | undefined
  onShow: (bucket: DeskBucket) => void
}
/**
 * A search without a hit and an empty bucket are told apart: the first may point to another
 * bucket, the second explains what the bucket is for and offers a new desk, except under done.
 */
function AllDesksEmptyState({ bucket, search, elsewhere, onShow }: EmptyProps) {
  if (search) {
    // The caller tries 'open' before 'done'. Open covers today, overdue and upcoming, so a match
    // that is neither done nor parked is found there. If only parked desks match, `elsewhere` is
    // undefined and no button appears.
    const show = elsewhere && <Button onClick={() => onShow(elsewhere)}>Look under “{BUCKET_NAMES[elsewhere][0]}”</Button>
    return <EmptyState className={styles.empty} icon="search_off" title="Nothing matches your search." action={show} />
  }
  // The view makes no desk itself. It sends an event on the window, and the result depends on
  // whoever listens for that name, so the name must stay the same on both sides.
  const newDesk = (
    <Button icon="add" onClick={() => dispatchEvent(new CustomEvent('zv:command-new-task'))}>
      New desk
    </Button>
  )
  return (
    <EmptyState
      className={styles.empty}
      icon={BUCKET_NAMES[bucket][1]}
      title={BUCKET_NAMES[bucket][0]}
      action={bucket !== 'done' && newDesk}
    >
      {NOTHING[bucket]}
    </EmptyState>
  )
}
