// "Save": puts the standup on a desk, into a new room, or among the documents.
import { type ReactNode, useRef, useState } from 'react'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField, TextField } from '../../lib/kit/Field.tsx'
import { Popover } from '../../lib/kit/Popover.tsx'
import { Row } from '../../lib/kit/Row.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { openDeskById } from '../../lib/services/searchHits.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import styles from './StandupCard.module.css'
import { type SaveDestination, type SaveResult, type StandupInput, saveStandup } from './saveStandup.ts'
import { type DriveFolder, listDeskChoices, listDriveFolders } from './standup.ts'

type Step =
  | { kind: 'menu' }
  | { kind: 'desk'; desks: { id: string; title: string }[] }
  | { kind: 'folder'; folders: DriveFolder[] }
  | { kind: 'new' }
  | { kind: 'result'; result: SaveResult }

export function StandupSaveMenu({ input }: { input: StandupInput | null }) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        className={styles.save}
        aria-expanded={open}
        data-tip="Save or send this standup"
        disabled={!input}
        onClick={() => setOpen(!open)}
      >
        Save
      </button>
      {open && input && (
        <Popover anchor={button} align="end" label="Save this standup" className={styles.panel} onClose={() => setOpen(false)}>
          <Steps input={input} onClose={() => setOpen(false)} />
        </Popover>
      )}
    </>
  )
}

function Steps({ input, onClose }: { input: StandupInput; onClose(): void }) {
  const [step, setStep] = useState<Step>({ kind: 'menu' })
  const [chosen, setChosen] = useState('')
  const [roomName, setRoomName] = useState('Standups')
  const [deskName, setDeskName] = useState(`Standup — ${input.dateLabel}`)
  const [saving, setSaving] = useState(false)
  const isSaving = useRef(false)

  async function save(destination: SaveDestination) {
    if (isSaving.current) return
    isSaving.current = true
    setSaving(true)
    const result = await saveStandup(destination, input)
    isSaving.current = false
    setSaving(false)
    setStep({ kind: 'result', result })
  }
  const goTo = (next: Step) => {
    setChosen('')
    setStep(next)
  }
  const choose = (read: Promise<Step>) =>
    read.then(goTo, () => showNotice({ text: 'The places to save to could not be read. Please try again.', icon: 'error' }, 8000))
  const page = (heading: string, content: ReactNode, action?: ReactNode) => (
    <>
      <strong>{heading}</strong>
      {content}
      <footer>
        <Button tone="plain" onClick={() => goTo({ kind: 'menu' })}>
          Back
        </Button>
        {action}
      </footer>
    </>
  )

  switch (step.kind) {
    case 'menu':
      return (
        <div className={styles.choices}>
          <Row icon="desk" label="Add to a desk…" onClick={() => choose(listDeskChoices().then((desks) => ({ kind: 'desk', desks })))} />
          <Row icon="meeting_room" label="New room + desk" onClick={() => goTo({ kind: 'new' })} />
          <Row icon="description" label="Save to Drive" disabled={saving} onClick={() => void save({ kind: 'drive' })} />
          <Row
            icon="folder"
            label="Save to a Drive folder…"
            onClick={() => choose(listDriveFolders().then((folders) => ({ kind: 'folder', folders })))}
          />
        </div>
      )
    case 'desk': {
      const { desks } = step
      if (!desks.length) return page('Add to which desk', <p>No desks yet. Try “New room + desk”.</p>)
      const desk = desks.find(({ id }) => id === chosen)
      const options = [{ value: '', label: 'Choose a desk…' }, ...desks.map(({ id, title }) => ({ value: id, label: title }))]
      return page(
        'Add to which desk',
        <SelectField aria-label="Desk" value={chosen} onChange={setChosen} options={options} />,
        <Button disabled={!desk || saving} onClick={() => desk && void save({ kind: 'desk', deskId: desk.id, deskTitle: desk.title })}>
          Add
        </Button>,
      )
    }
    case 'folder': {
      const folder = step.folders.find(({ id }) => id === chosen)
      const options = step.folders.map(({ id, name, depth }) => ({ value: id, label: `${'\u00a0\u00a0'.repeat(depth)}${name}` }))
      const destination: SaveDestination = folder
        ? { kind: 'drive-folder', folderId: folder.id, folderName: folder.name }
        : { kind: 'drive' }
      return page(
        'Save into which folder',
        <SelectField
          aria-label="Folder"
          value={chosen}
          onChange={setChosen}
          options={[{ value: '', label: 'Drive (root)' }, ...options]}
        />,
        <Button disabled={saving} onClick={() => void save(destination)}>
          Save
        </Button>,
      )
    }
    case 'new':
      return page(
        'New room + desk',
        <>
          <TextField aria-label="Room name" placeholder="Room name" value={roomName} onChange={setRoomName} />
          <TextField aria-label="Desk name" placeholder="Desk name" value={deskName} onChange={setDeskName} />
        </>,
        <Button disabled={saving} onClick={() => void save({ kind: 'new-room-desk', roomName, deskName })}>
          Create
        </Button>,
      )
    case 'result': {
      const { ok, message, target } = step.result
      return (
        <>
          <p className={styles.result} role="status">
            <SymbolIcon name={ok ? 'check_circle' : 'error'} size={18} className={ok ? styles.good : styles.bad} />
            {message}
          </p>
          <footer>
            <Button tone="plain" onClick={onClose}>
              Done
            </Button>
            {ok && target && (
              <Button
                onClick={() => {
                  onClose()
                  if ('docId' in target) useViewStore.getState().goDocument(target.docId)
                  else openDeskById(target.deskId)
                }}
              >
                Open
              </Button>
            )}
          </footer>
        </>
      )
    }
  }
}
