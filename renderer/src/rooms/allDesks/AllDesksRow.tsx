// One desk: done with one press, opened with another, or begun for five minutes.

import { Fragment } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import { formatFullDay } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { playConfirmCue } from '../../lib/sound/sounds.ts'
import { useFocusSessionStore } from '../../lib/stores/focusSession.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { openDesk, titleOfDesk, titleOfRoom } from '../nodeList.tsx'
import styles from './AllDesksView.module.css'
import { duePillOf } from './deskBuckets.ts'

/**
 * In seconds: 5 * 60.
 */
const FIVE_MINUTES = 300

/**
 * A parent of kind 'task' is itself a desk and opens as one. That test comes first, so `isPlan`
 * only decides between project and room for the other kinds.
 */
function openParent(parent: Node) {
  const { goProject, goRoom } = useViewStore.getState()
  if (parent.kind === 'task') openDesk(parent.id)
  else if (parent.isPlan) goProject(parent.id)
  else goRoom(parent.id)
}
/**
 * Runs a change for a click handler that waits for nothing: a rejection ends here, in the console
 * and in a notice, instead of going unhandled. `work` has to return its promise, because an error
 * thrown before that would not reach the catch.
 */
function saying(work: () => Promise<unknown>) {
  work().catch((error: unknown) => {
    console.error('[desks] a change failed', error)
    showNotice({ text: 'That could not be saved. Please try again.', icon: 'error' })
  })
}
const finish = (desk: Node) => saying(() => useNodeStore.getState().update(desk.id, { status: 'done' }))
const beginFiveMinutes = (desk: Node) =>
  saying(async () => {
    // The cue sounds at once, before anything has been saved, so the press is answered even if the
    // session takes a while to start.
    playConfirmCue()
    // The steps depend on each other in this order. If the session does not start, the desk keeps
    // its status and is not opened; if only the status change fails, the session is already
    // running but the desk still stays closed.
    await useFocusSessionStore.getState().start(desk.id, FIVE_MINUTES, '5min')
    // Only an 'open' desk moves to 'in_progress'. One that is in progress already is not written
    // again, and a parked one keeps its status.
    if (desk.status === 'open') await useNodeStore.getState().update(desk.id, { status: 'in_progress' })
    openDesk(desk.id)
  })

/**
 * Climbs from the desk's parent to the outermost ancestor and puts each one in front, so a desk in
 * C, which lies in B, which lies in A, gives [A, B, C]. A parent that is not in the map ends the
 * path there.
 */
function pathOf(desk: Node, parents: ReadonlyMap<string, Node>): Node[] {
  const path: Node[] = []
  // The `includes` test ends the climb when parents form a circle; without it the loop would never
  // stop.
  for (let at = parents.get(desk.parentId ?? ''); at && !path.includes(at); at = parents.get(at.parentId ?? '')) path.unshift(at)
  return path
}

/**
 * `parents` has to hold rooms as well as desks, since the path is looked up in it. Only the last
 * step of the path, the direct parent, can be pressed; those before it are plain text. A done desk
 * keeps its row and title button, but its check is disabled and it shows neither the five-minute
 * button nor a due pill.
 */
export function AllDesksRow({ desk, parents }: { desk: Node; parents: ReadonlyMap<string, Node> }) {
  const isDone = desk.status === 'done'
  const pill = duePillOf(desk.dueDate, Date.now())
  const path = pathOf(desk, parents)
  return (
    <article className={styles.row}>
      <IconButton
        small
        icon={isDone ? 'check_circle' : desk.status === 'in_progress' ? 'play_circle' : 'circle'}
        filled={isDone}
        iconSize={20}
        label={isDone ? 'Already done' : 'Mark done'}
        disabled={isDone}
        onClick={() => finish(desk)}
      />
      <span className={styles.words}>
        <button type="button" className={join(styles.title, isDone && styles.done)} onClick={() => openDesk(desk.id)}>
          {titleOfDesk(desk)}
        </button>
        {path.length > 0 && (
          <span className={styles.path}>
            {path.map((node, index) => (
              <Fragment key={node.id}>
                {index > 0 && <SymbolIcon name="chevron_right" size={12} />}
                {index < path.length - 1 ? (
                  <span>{titleOfRoom(node)}</span>
                ) : (
                  <button type="button" onClick={() => openParent(node)}>
                    {titleOfRoom(node)}
                  </button>
                )}
              </Fragment>
            ))}
          </span>
        )}
      </span>
      {!isDone && (
        <Button
          small
          icon="bolt"
          className={styles.begin}
          data-tip="Start a 5-minute focus session on this task"
          onClick={() => beginFiveMinutes(desk)}
        >
          5 min
        </Button>
      )}
      {pill && !isDone && (
        <span data-tip={`Due ${formatFullDay(desk.dueDate ?? 0)}`}>
          <Chip tone={pill.tone}>{pill.text}</Chip>
        </span>
      )}
      <DeskScoreDots urgency={desk.priority} importance={desk.importance} />
    </article>
  )
}

/**
 * Two groups of five dots, where a score of 3 lights dots 1 to 3. An unlit dot gets `undefined`
 * and not `false`, because React would write `data-on="false"`, which a selector for the bare
 * attribute still matches. The dots themselves say nothing to a screen reader, so the label
 * carries both numbers.
 */
function DeskScoreDots({ urgency, importance }: { urgency: number; importance: number }) {
  const tip = `Urgency ${urgency} · Importance ${importance}`
  return (
    <span role="img" aria-label={tip} data-tip={tip} className={styles.scores}>
      {[urgency, importance].map((score, group) => (
        <span key={group ? 'importance' : 'urgency'}>
          {[1, 2, 3, 4, 5].map((level) => (
            <i key={level} data-on={level <= score || undefined} />
          ))}
        </span>
      ))}
    </span>
  )
}
