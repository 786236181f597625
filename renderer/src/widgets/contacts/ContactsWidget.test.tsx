import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test } from 'vitest'
import type { Contact, ContactDraft } from '../../../../shared/records/contact.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import ContactsWidget from './ContactsWidget.tsx'

afterEach(cleanup)

test('who was added, changed or taken off a desk comes back with an undo, also after the desk was left', async () => {
  let known: Contact[] = []
  const here = new Set<string>()
  answerCalls({
    contacts: {
      list: () => known,
      listForNode: () => known.filter(({ id }) => here.has(id)),
      create(draft) {
        const made = { ...draft, id: 'ines' } as Contact
        known = [made]
        here.add(made.id)
        return made
      },
      update: (id, patch) => {
        known = known.map((one) => (one.id === id ? { ...one, ...patch } : one))
        return null
      },
      link: (id) => Boolean(here.add(id)),
      unlink: (id) => here.delete(id),
    },
  })
  const show = () => render(<ContactsWidget widget={{ id: 'w', taskId: 'desk', kind: 'contacts', content: '', title: '' } as Widget} />)
  const press = (name: string) => act(async () => void fireEvent.click(await screen.findByRole('button', { name })))
  const write = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
  const { undo, redo } = useUndoStore.getState()
  show()
  await press('Add a person')
  write('Name', 'Ines')
  await press('Add')
  await press('Edit Ines')
  write('Role', 'Alto')
  await press('Save')
  await press('Remove from this desk')
  expect(screen.queryByText('Ines')).toBeNull()
  cleanup()
  show()
  await act(undo)
  await screen.findByText('Alto')
  await act(undo)
  expect([screen.queryByText('Ines'), screen.queryByText('Alto')].map(Boolean)).toEqual([true, false])
  await act(undo)
  expect(here.size).toBe(0)
  await act(redo)
  await screen.findByText('Ines')
})

test('people are written down one after the other, until an empty line ends it', async () => {
  const names: unknown[] = []
  const create = (draft: ContactDraft) => {
    names.push([draft.name, draft.email])
    return draft as Contact
  }
  answerCalls({ contacts: { listForNode: () => [], create } })
  render(<ContactsWidget widget={{ id: 'w', taskId: 'tour', kind: 'contacts', content: '', title: '' } as Widget} />)
  const user = userEvent.setup()
  await user.click(await screen.findByRole('button', { name: 'Add a person' }))
  await user.keyboard('Ines{Tab}ines@choir.org{Enter}Bo{Enter}{Enter}')
  expect([names, screen.queryByLabelText('Name')]).toEqual([
    [
      ['Ines', 'ines@choir.org'],
      ['Bo', null],
    ],
    null,
  ])
})

test('what is being put right waits while one is elsewhere, until it is saved, closed or overtaken', async () => {
  let known = ['Ines', 'Bo'].map((name) => ({ id: name, name, role: null }) as Contact)
  answerCalls({
    contacts: {
      list: () => known,
      listForNode: () => known,
      update: (id, patch) => {
        known = known.map((one) => (one.id === id ? { ...one, ...patch } : one))
        return null
      },
    },
  })
  const show = () => render(<ContactsWidget widget={{ id: 'w', taskId: 'choir', kind: 'contacts', content: '', title: '' } as Widget} />)
  const press = async (name: string) => {
    const button = await screen.findByRole('button', { name })
    await act(async () => void fireEvent.click(button))
  }
  const write = (value: string) => fireEvent.change(screen.getByLabelText('Role'), { target: { value } })
  const role = async (name: string) => {
    await press(`Edit ${name}`)
    return (screen.getByLabelText('Role') as HTMLInputElement).value
  }
  show()
  await press('Edit Ines')
  write('Alto')
  expect(await role('Bo')).toBe('')
  expect(await role('Ines')).toBe('Alto')
  cleanup()
  show()
  expect(await role('Ines')).toBe('Alto')
  await press('Add a person')
  expect(await role('Ines')).toBe('')
  write('Tenor')
  await press('Save')
  expect(await role('Ines')).toBe('Tenor')
  write('Bass')
  cleanup()
  known = known.map((one) => ({ ...one, role: 'Conductor' }))
  show()
  expect(await role('Ines')).toBe('Conductor')
})
