// Who reports to whom, as a tree. Owners and admins change it by dragging a person onto another.
import { useMemo, useState } from 'react'
import { buildReportingTree, dayOf } from '../../../../shared/people/team.ts'
import { LINE_KINDS, type LineKind } from '../../../../shared/service/orgs.ts'
import { addDottedLine, removeDottedLine, updateMemberProfile } from '../../lib/cloud/organisations.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { type LivePerson, nameOf } from '../livePeople.ts'
import { LiveAvatar } from '../PersonAvatar.tsx'
import styles from './map.module.css'
import { hourText, isAfterHours, PersonActions, type ViewProps } from './pieces.tsx'

const DEEPEST = 12
const HINT = 'Drag a person onto another to change who they report to. Loops are blocked.'

interface FormProps {
  people: readonly LivePerson[]
  onAdd(target: string, kind: LineKind): void
  onCancel(): void
}
export function DottedLineForm({ people, onAdd, onCancel }: FormProps) {
  const [target, setTarget] = useState('')
  const [kind, setKind] = useState<LineKind>('matrix')
  return (
    <span className={styles.lineForm}>
      <SelectField
        aria-label="To"
        value={target}
        options={[{ value: '', label: 'to…' }, ...people.map((person) => ({ value: person.accountId, label: nameOf(person) }))]}
        onChange={setTarget}
      />
      <SelectField aria-label="Kind" value={kind} options={LINE_KINDS.map((value) => ({ value, label: value }))} onChange={setKind} />
      <Button small disabled={!target} onClick={() => onAdd(target, kind)}>
        Add
      </Button>
      <IconButton small icon="close" label="Cancel" onClick={onCancel} />
    </span>
  )
}

export function HierarchyView({ data, now, refresh }: ViewProps & { refresh: () => Promise<void> }) {
  const token = useAccountStore(({ sessionToken }) => sessionToken)
  const { people, orgId } = data
  const tree = useMemo(() => buildReportingTree(people), [people])
  const role = people.find(({ isSelf }) => isSelf)?.role
  const mayEdit = role === 'owner' || role === 'admin'
  const [dragged, setDragged] = useState<string | null>(null)
  const [over, setOver] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [formFor, setFormFor] = useState<string | null>(null)

  async function report(accountId: string, manager: string): Promise<void> {
    setDragged(null)
    setOver(null)
    if (!token || !mayEdit || accountId === manager) return
    setError(null)
    const done = await updateMemberProfile(token, orgId, accountId, { managerAccountId: manager })
    if (!done.ok) setError(done.error || 'Could not change reporting line.')
    await refresh()
  }
  async function addLine(accountId: string, target: string, kind: LineKind): Promise<void> {
    if (!token) return
    setError(null)
    const done = await addDottedLine(token, { orgId, accountId, target, kind })
    if (!done.ok) setError(done.error || 'Could not add the dotted line.')
    setFormFor(null)
    await refresh()
  }
  async function removeLine(accountId: string, target: string, kind: LineKind): Promise<void> {
    if (!token) return
    const line = { orgId, accountId, target, kind }
    const change = (run: typeof addDottedLine | typeof removeDottedLine) => async () => {
      const done = await run(token, line)
      await refresh()
      if (!done.ok) throw new Error(done.error || 'This did not reach the service.')
    }
    try {
      await change(removeDottedLine)()
      recordUndoWithToast({ label: 'Remove a dotted line', undo: change(addDottedLine), redo: change(removeDottedLine) })
    } catch (fault) {
      setError(fault instanceof Error ? fault.message : String(fault))
    }
  }

  const lines = (person: LivePerson) =>
    (person.relationships.length > 0 || mayEdit) && (
      <p className={styles.lines}>
        {person.relationships.map(({ toAccountId, kind }) => {
          const target = people.find(({ accountId }) => accountId === toAccountId)
          return (
            <span key={`${toAccountId} ${kind}`} data-tip={`${kind} relationship`}>
              {kind} · {target ? nameOf(target) : 'unknown'}
              {mayEdit && (
                <IconButton
                  small
                  icon="close"
                  label="Remove dotted line"
                  onClick={() => void removeLine(person.accountId, toAccountId, kind)}
                />
              )}
            </span>
          )
        })}
        {mayEdit && formFor !== person.accountId && (
          <button type="button" className={styles.addLine} onClick={() => setFormFor(person.accountId)}>
            + dotted line
          </button>
        )}
        {formFor === person.accountId && (
          <DottedLineForm
            people={people.filter(({ accountId }) => accountId !== person.accountId)}
            onAdd={(target, kind) => void addLine(person.accountId, target, kind)}
            onCancel={() => setFormFor(null)}
          />
        )}
      </p>
    )

  const draw = (person: LivePerson, depth: number) => {
    const { accountId, department } = person
    const day = dayOf(person, now)
    const isTarget = dragged !== null && dragged !== accountId
    return (
      <li key={accountId}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the same is set in the profile of a member, without dragging */}
        <div
          className={join(styles.node, over === accountId && styles.target, dragged === accountId && styles.dragged)}
          draggable={mayEdit}
          data-tip={mayEdit ? 'Drag onto another person to change who they report to' : undefined}
          onDragStart={(event) => {
            event.dataTransfer.effectAllowed = 'move'
            event.dataTransfer.setData('text/plain', nameOf(person))
            setDragged(accountId)
          }}
          onDragEnd={() => {
            setDragged(null)
            setOver(null)
          }}
          onDragOver={(event) => {
            if (!isTarget) return
            event.preventDefault()
            if (over !== accountId) setOver(accountId)
          }}
          onDragLeave={() => over === accountId && setOver(null)}
          onDrop={(event) => {
            event.preventDefault()
            if (dragged) void report(dragged, accountId)
          }}
        >
          <div className={styles.person}>
            <LiveAvatar person={person} size={32} />
            <span className={styles.words}>
              <b>
                {nameOf(person)}
                {person.isSelf && ' (you)'} {person.role === 'guest' && <Chip>Guest</Chip>}
              </b>
              <small>
                {person.title || person.role}
                {department && ` · ${department}`}
              </small>
            </span>
            {day && (
              <span className={join(styles.tag, day.working && styles.working)} data-tip={`${day.label} · ${hourText(day.hour)} local`}>
                {day.working ? 'working' : day.workLabel.toLowerCase()}
              </span>
            )}
            <PersonActions person={person} afterHours={isAfterHours(day)} />
          </div>
          {lines(person)}
        </div>
        {depth < DEEPEST && tree.childrenOf(accountId).length > 0 && (
          <ul>{tree.childrenOf(accountId).map((child) => draw(child, depth + 1))}</ul>
        )}
      </li>
    )
  }
  return (
    <div className={styles.tree}>
      {mayEdit && (
        <p className={join(styles.about, error && styles.wrong)} role={error ? 'alert' : undefined}>
          {error ?? HINT}
        </p>
      )}
      <ul>{tree.roots.map((person) => draw(person, 0))}</ul>
    </div>
  )
}
