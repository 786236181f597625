// The people of a desk, and who else probably belongs there.
import { type FormEvent, type MouseEvent, useCallback, useEffect, useMemo, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import type { Contact, ContactDraft, ContactPatch } from '../../../../shared/records/contact.ts'
import { api } from '../../lib/api/index.ts'
import { Avatar } from '../../lib/kit/Avatar.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import type { ContextMenuItem } from '../../lib/menu/items.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { personName } from '../../lib/services/personName.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { usePeopleStore } from '../../lib/stores/people.ts'
import { recordUndo, recordUndoWithToast } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import styles from './contacts.module.css'
import { KnownPeople } from './KnownPeople.tsx'
import { type SuggestionInput, suggestDeskPeople } from './suggest.ts'

const MONTH_MS = 30 * 86_400_000
const FIELDS = [
  ['name', 'Name'],
  ['email', 'Email'],
  ['role', 'Role'],
  ['company', 'Company'],
  ['address', 'Address'],
] as const
type ReachedPerson = Pick<Contact, 'name' | 'email'>
type Form = Record<(typeof FIELDS)[number][0], string>
const EMPTY: Form = { name: '', email: '', role: '', company: '', address: '' }
const formOf = (contact: Contact) => Object.fromEntries(FIELDS.map(([field]) => [field, contact[field] ?? ''])) as Form
const isSame = (one: Form, other: Form) => FIELDS.every(([field]) => one[field] === other[field])

/** What the core knows of this desk: the mail of its tag, the organisers of meetings, and the user's own addresses. */
async function readSources(deskId: string): Promise<Pick<SuggestionInput, 'mail' | 'organisers' | 'self'>> {
  const now = Date.now()
  const [account, tags, events] = await Promise.all([
    api.mail.getAccount().catch(() => null),
    api.mailTags.list().catch(() => []),
    api.externalCalendars.listEvents(now, now + MONTH_MS).catch(() => []),
  ])
  const own = tags.filter(({ nodeId }) => nodeId === deskId)
  const found = await Promise.all(own.map(({ rules }) => api.mail.searchStored('', rules, { limit: 200 }).catch(() => null)))
  return {
    mail: found.flatMap((answer) => (answer?.ok ? answer.items : [])),
    organisers: events.flatMap(({ organizer }) => organizer ?? []),
    self: account?.configured ? [account.email, account.user] : [],
  }
}

/** An undo may come when the desk was left and opened again. */
const shown = new Set<() => Promise<void>>()

export default function ContactsWidget({ widget, inline }: WidgetBodyProps) {
  const { taskId } = widget
  const { editable } = usePresentation()
  const [contacts, setContacts] = useState<readonly Contact[] | null>(null)
  const [sources, setSources] = useState<Awaited<ReturnType<typeof readSources>> | null>(null)
  const [opened, setForm] = useState<Form | null>(null)
  const [begun, setBegun] = useKeptWords(`new person ${taskId}`, EMPTY)
  /** Entries that were not saved yet. One that has been changed elsewhere since is read anew. */
  const [unsaved, setUnsaved] = useKeptWords<Record<string, { was: Form; now: Form }>>(`changed people ${taskId}`, {})
  /** The person whose entry is put right. */
  const [editedId, setEditedId] = useState<string | null>(null)
  const form = opened && !editedId ? begun : opened
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const [notice, setNotice] = useState<string | null>(null)
  const people = usePeopleStore((state) => state.people)
  const ownEmail = useAccountStore(({ account }) => account?.email)
  const nodes = useNodeStore((state) => state.nodes)

  const load = useCallback(async () => {
    try {
      setContacts(await api.contacts.listForNode(taskId))
    } catch {
      setError('The people on this desk could not be read. They are still there.')
    }
  }, [taskId])
  useEffect(() => {
    let isHere = true
    void load()
    void readSources(taskId).then((found) => isHere && setSources(found))
    return () => {
      isHere = false
    }
  }, [load, taskId])
  useEffect(() => {
    shown.add(load)
    return () => void shown.delete(load)
  }, [load])
  useEffect(() => api.apiAccess.onWritten((kinds) => void (kinds.includes('contacts') && load())), [load])

  const suggestions = useMemo(() => {
    if (!sources || !contacts) return []
    const assignees = nodes.flatMap(({ parentId, assignee }) => (parentId === taskId && assignee) || [])
    const orgMembers = people.map((person) => ({ accountId: person.accountId, name: personName(person), email: person.email ?? null }))
    return suggestDeskPeople({
      ...sources,
      self: [...sources.self, ...(ownEmail ? [ownEmail] : [])],
      existing: contacts,
      assignees,
      orgMembers,
    })
  }, [sources, contacts, nodes, people, ownEmail, taskId])

  /** Whether it went well. */
  async function run(change: () => Promise<unknown>): Promise<boolean> {
    setBusy(true)
    setError(null)
    setNotice(null)
    try {
      await change()
      await load()
      return true
    } catch (fault) {
      setError(fault instanceof Error ? fault.message : String(fault))
      return false
    } finally {
      setBusy(false)
    }
  }
  const invite = (person: ReachedPerson) => run(async () => setNotice(await (await import('../../sharing/index.ts')).inviteContact(person)))
  const sendLink = (person: ReachedPerson) =>
    run(async () => setNotice(await (await import('../../sharing/index.ts')).shareDeskWithContact(taskId, person)))
  const then = (work: () => Promise<unknown>) => async () => {
    await work()
    await Promise.all([...shown].map((read) => read()))
  }
  /** Whoever leaves a desk is still known. */
  const linked = ({ id, name }: Pick<Contact, 'id' | 'name'>) => {
    const [on, off] = [then(() => api.contacts.link(id, taskId)), then(() => api.contacts.unlink(id, taskId))]
    return { added: { label: `Add ${name}`, undo: off, redo: on }, removed: { label: `Remove ${name}`, undo: on, redo: off } }
  }
  const add = (draft: ContactDraft) => run(async () => recordUndo(linked(await api.contacts.create({ ...draft, nodeId: taskId })).added))
  const takeOff = (contact: Contact) =>
    run(async () => {
      await api.contacts.unlink(contact.id, taskId)
      recordUndoWithToast(linked(contact).removed)
    })
  const change = (before: Contact, entry: ContactPatch) =>
    run(async () => {
      await api.contacts.update(before.id, entry)
      const put = (patch: ContactPatch) => then(() => api.contacts.update(before.id, patch))
      const { name, email, role, company, address } = before
      recordUndo({ label: `Change ${name}`, undo: put({ name, email, role, company, address }), redo: put(entry) })
    })
  const bring = (contact: Contact) =>
    void run(async () => {
      await api.contacts.link(contact.id, taskId)
      recordUndo(linked(contact).added)
    }).then((isDone) => {
      if (!isDone) return
      setBegun(EMPTY)
      open(null)
    })
  const deleteEverywhere = (contact: Contact) =>
    run(async () => {
      const desks = await api.contacts.desks(contact.id)
      const elsewhere = desks.length > 1 ? ` It also takes them off ${counted(desks.length - 1, 'other desk')}.` : ''
      const body = `Their name, address and notes leave this computer.${elsewhere}`
      if (!(await askToConfirm({ title: `Delete ${contact.name}?`, body, confirmLabel: 'Delete', danger: true }))) return
      await api.contacts.remove(contact.id)
      recordUndoWithToast({
        label: `Delete ${contact.name}`,
        undo: then(async () => {
          await api.contacts.create(contact)
          for (const desk of desks) await api.contacts.link(contact.id, desk)
        }),
        redo: then(() => api.contacts.remove(contact.id)),
      })
    })
  const submit = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault()
    if (!form) return
    const [name, address, ...rest] = FIELDS.map(([field]) => form[field].trim())
    const [role, company, place] = rest.map((text) => text || null)
    const entry = { name: name || address || 'Unnamed', email: address || null, role, company, address: place }
    const edited = contacts?.find(({ id }) => id === editedId)
    if (!editedId) return addNext(entry, form, event.currentTarget)
    void (edited ? change(edited, entry) : add({ ...entry, kind: 'guest' })).then((isDone) => {
      if (!isDone) return
      if (edited) keep(edited, null)
      open(null)
    })
  }
  /** Seldom does somebody write down one person alone, and outside the form the next name would be commands. */
  const addNext = (entry: ContactPatch & { name: string }, written: Form, fields: HTMLFormElement) => {
    if (isSame(written, EMPTY)) return
    write(EMPTY)
    fields.querySelector('input')?.focus()
    void add({ ...entry, kind: 'guest' }).then((isDone) => {
      if (isDone) return setNotice(`${entry.name} is on this desk.`)
      const joined = (newer: Form) => FIELDS.map(([field]) => [field, [written[field], newer[field]].filter(Boolean).join(' ')])
      setBegun((newer) => Object.fromEntries(joined(newer)) as Form)
    })
  }
  const keep = (contact: Contact, now: Form | null) =>
    setUnsaved((before) => {
      const others = Object.entries(before).filter(([id]) => id !== contact.id)
      return Object.fromEntries(now ? [...others, [contact.id, { was: formOf(contact), now }]] : others)
    })
  const open = (next: Form | null, id: string | null = null) => {
    setForm(next)
    setEditedId(id)
    setNotice(null)
  }
  const write = (next: Form) => {
    setForm(next)
    const edited = contacts?.find(({ id }) => id === editedId)
    if (edited) keep(edited, next)
    else if (!editedId) setBegun(next)
  }
  const edit = (contact: Contact) => {
    const was = formOf(contact)
    const kept = unsaved[contact.id]
    open(kept && isSame(kept.was, was) ? kept.now : was, contact.id)
  }
  /** Closing an entry takes back what was changed in it; a new person waits. */
  const toggle = () => {
    const edited = contacts?.find(({ id }) => id === editedId)
    if (edited) keep(edited, null)
    open(form ? null : begun)
  }
  const menuOf = (contact: Contact): ContextMenuItem[] => [
    { label: 'Invite to the organisation', icon: 'group_add', onClick: () => invite(contact) },
    { label: 'Share by link', icon: 'link', onClick: () => sendLink(contact) },
    { separator: true },
    { label: 'Delete this person everywhere…', icon: 'delete', danger: true, onClick: () => deleteEverywhere(contact) },
  ]
  /** Without one, "Delete" would be meant for the person and take the whole widget. */
  const openOwnMenu = (event: MouseEvent, contact: Contact) => {
    if (!editable || busy) return
    event.preventDefault()
    openMenu(event, [
      { label: 'Edit', icon: 'edit', onClick: () => edit(contact) },
      { label: 'Remove from this desk', icon: 'close', onClick: () => void takeOff(contact) },
      ...menuOf(contact),
    ])
  }
  return (
    <WidgetBodyFrame
      widget={widget}
      label="People"
      inline={inline}
      aside={editable && <IconButton small icon="person_add" label="Add a person" on={form !== null} onClick={toggle} />}
    >
      {/* Above the form, which fills the widget. */}
      {error && (
        <p className={styles.error} role="alert">
          {error}
        </p>
      )}
      {notice && (
        <p className={styles.quiet} role="status">
          {notice}
        </p>
      )}
      {form && !editedId && <KnownPeople typed={form.name} here={contacts ?? []} disabled={busy} onPick={bring} />}
      {form && (
        <form
          // Another person is another entry: it begins with the name.
          key={editedId}
          className={styles.form}
          onSubmit={submit}
          onKeyDown={({ key, target }) => {
            // An empty line ends the list.
            if (key === 'Enter' && target instanceof HTMLInputElement && !editedId && isSame(form, EMPTY)) open(null)
          }}
        >
          {FIELDS.map(([field, label]) => (
            <TextField
              key={field}
              label={label}
              autoFocus={field === 'name'}
              value={form[field]}
              onChange={(text) => write({ ...form, [field]: text })}
            />
          ))}
          <Button small tone="primary" type="submit" disabled={(busy && !!editedId) || !(form.name.trim() || form.email.trim())}>
            {editedId ? 'Save' : 'Add'}
          </Button>
        </form>
      )}
      {contacts?.length === 0 && !form && <p className={styles.quiet}>No people on this desk yet.</p>}
      <ul className={styles.list}>
        {contacts?.map((contact) => {
          const { id, name, role, company, email: address } = contact
          return (
            <li key={id} onContextMenu={(event) => openOwnMenu(event, contact)}>
              <Avatar name={name} named={false} />
              <span>
                <strong>{name}</strong>
                <small>{[role, company, address].filter(Boolean).join(' · ')}</small>
              </span>
              {editable && (
                <span className={styles.tools}>
                  <IconButton
                    small
                    icon="share"
                    label={`Bring ${name} to this desk`}
                    disabled={busy}
                    onClick={(event) => openMenu(event, menuOf(contact))}
                  />
                  <IconButton small icon="edit" label={`Edit ${name}`} disabled={busy} onClick={() => edit(contact)} />
                  <IconButton small icon="close" label="Remove from this desk" disabled={busy} onClick={() => void takeOff(contact)} />
                </span>
              )}
            </li>
          )
        })}
      </ul>
      {editable && suggestions.length > 0 && (
        <>
          <p className={styles.quiet}>Suggested</p>
          <ul className={styles.list}>
            {suggestions.map(({ key, name, email: address, reason, accountId }) => (
              <li key={key}>
                <Avatar name={name} named={false} />
                <span>
                  <strong>{name}</strong>
                  <small>{reason}</small>
                </span>
                <Button
                  small
                  disabled={busy}
                  onClick={() => void add({ name, email: address, accountId: accountId ?? null, kind: 'member' })}
                >
                  Add
                </Button>
              </li>
            ))}
          </ul>
        </>
      )}
    </WidgetBodyFrame>
  )
}
