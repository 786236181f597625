// Makes a desk or room, or edits one. A name is all it takes; everything else may stay as it is.
import { type FormEvent, useEffect, useId, useMemo, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { readEstimate } from '../../../../shared/plans/estimate.ts'
import type { Template } from '../../../../shared/records/desk.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useBegunEdits } from '../../lib/kit/begunEdits.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { SelectField, TextArea, TextField } from '../../lib/kit/Field.tsx'
import { selectKept } from '../../lib/kit/keptWords.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import type { NodeDetailsRequest } from '../../lib/services/nodeDetails.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { AxisDotPicker } from './AxisDotPicker.tsx'
import { endOfDayFromDateInput, toDateInputValue } from './dateInput.ts'
import { calibrateEstimate, measureEstimateAccuracy } from './estimates.ts'
import { type DeskProgress, makeDesk } from './makeDesk.ts'
import styles from './NodeDetailsDialog.module.css'
import { listRoomOptions } from './rooms.ts'
import { TemplatePicker } from './TemplatePicker.tsx'

export interface NodeDetailsDialogProps {
  request: NodeDetailsRequest
  /** The desk behind the dialog, where the new one may go as a focus task. */
  openDeskId: string | null
  onClose: () => void
}

const NEW_ROOM = 'newRoom'
const TOP = ''
/** Fields of the dialog that are called otherwise in the record. */
const TYPED: Readonly<Record<string, string>> = { estimateMinutes: 'estimate', dueDate: 'dueDay' }

export function NodeDetailsDialog({ request, openDeskId, onClose }: NodeDetailsDialogProps) {
  const node = 'node' in request ? request.node : null
  const wanted = 'node' in request ? null : request
  const isDesk = (node?.kind ?? wanted?.kind) !== 'folder'
  const word = isDesk ? 'desk' : 'room'
  const nodes = useNodeStore((state) => state.nodes)
  const openDesk = nodes.find(({ id }) => id === openDeskId)
  const rooms = useMemo(() => listRoomOptions(nodes), [nodes])
  const accuracy = useMemo(() => measureEstimateAccuracy(nodes), [nodes])

  const start = () => ({
    title: node?.title ?? '',
    description: node?.description ?? '',
    priority: node?.priority ?? 3,
    interest: node?.interest ?? 3,
    importance: node?.importance ?? 3,
    estimate: node?.estimateMinutes ? String(node.estimateMinutes) : '',
    dueDay: toDateInputValue(node?.dueDate),
    place: wanted?.parentId ?? TOP,
    roomName: '',
    lines: '',
  })
  const {
    original: opened,
    edits: fields,
    set,
    isChanged: isEdited,
    forget,
  } = useBegunEdits(node ? `details ${node.id}` : `new ${word}`, start, 'description')
  const { roomName, lines } = fields
  // The room that was chosen earlier may be gone, or another desk lie open.
  const places = [opened.place, TOP, NEW_ROOM, openDesk?.id, ...rooms.map(({ value }) => value)]
  const place = places.includes(fields.place) ? fields.place : opened.place
  const [asksForRoom, setAsksForRoom] = useState(false)
  const [template, setTemplate] = useState<Template | null>(null)
  const [showsMore, setShowsMore] = useState(!!node || fields.description !== '')
  const [misses, setMisses] = useState(false)
  const [fault, setFault] = useState('')
  const [busy, setBusy] = useState(false)
  const isRunning = useRef(false)
  const progress = useRef<DeskProgress>({})
  const formId = useId()
  const description = useRef<HTMLTextAreaElement>(null)
  const confirm = useRef<HTMLButtonElement>(null)
  const minutes = readEstimate(fields.estimate, 'm') || null

  const choosePlace = (next: string) => {
    // A name that waits from last time does not take the keys from the desk's.
    setAsksForRoom(true)
    set({ place: next })
  }
  const finish = () => {
    forget()
    onClose()
  }
  // A room or an urgency without a word is no desk begun.
  const hasWords = [fields.title, fields.description, fields.estimate, fields.dueDay, roomName, lines].some(Boolean)
  const leave = async () => {
    // What is new waits for the next time. A desk that is there would seem to be as it stands here.
    if (!node) return hasWords ? onClose() : finish()
    if (!isEdited || (await askToConfirm({ title: 'Discard your changes?', confirmLabel: 'Discard', danger: true }))) finish()
  }
  const save = async () => {
    const own = {
      title: fields.title.trim(),
      description: fields.description.trim(),
      priority: fields.priority,
      interest: fields.interest,
      importance: fields.importance,
      estimateMinutes: isDesk ? minutes : null,
      dueDate: isDesk ? endOfDayFromDateInput(fields.dueDay) : null,
    }
    const { create, update, setActive } = useNodeStore.getState()
    if (node) {
      // What another device has changed meanwhile is no edit of the user's, and stays.
      const isChanged = ([key]: [string, unknown]) => {
        const field = (TYPED[key] ?? key) as keyof typeof fields
        return fields[field] !== opened[field]
      }
      const changed = Object.fromEntries(Object.entries(own).filter(isChanged))
      if (Object.keys(changed).length) await update(node.id, changed, opened.description)
      return finish()
    }
    if (!isDesk) {
      await create({ ...own, kind: 'folder', parentId: wanted?.parentId ?? null })
      return finish()
    }
    const newRoom = roomName.trim()
    if (place === NEW_ROOM && !newRoom) return setMisses(true)
    const parentId = place || null
    const desk = await makeDesk({ ...own, place: place === NEW_ROOM ? { newRoom } : { parentId }, template, lines }, progress.current)
    setActive(desk.id)
    useViewStore.getState().goTask(desk.id)
    finish()
    wanted?.onCreated?.(desk)
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (!fields.title.trim() || isRunning.current) return
    isRunning.current = true
    setBusy(true)
    setFault('')
    try {
      await save()
    } catch (error) {
      console.error(`[desks] a ${word} could not be saved`, error)
      setFault(
        progress.current.desk
          ? 'The desk is there, but not everything is on it yet. Please try again.'
          : `The ${word} could not be saved. Your entries are still here; please try again.`,
      )
    } finally {
      isRunning.current = false
      setBusy(false)
    }
  }

  // A control that goes away or is disabled drops the focus, and with it the keys of the dialog.
  const showMore = () => {
    flushSync(() => setShowsMore(true))
    description.current?.focus()
  }
  useEffect(() => {
    if (fault && document.activeElement === document.body) confirm.current?.focus()
  }, [fault])

  // What has been made already follows from the choices at that moment.
  const isFixed = busy || !!progress.current.desk
  return (
    <Dialog
      title={`${node ? 'Edit' : 'New'} ${word}`}
      width={520}
      onClose={() => void leave()}
      testId="node-details"
      actions={
        <>
          {fault && (
            <p role="alert" className={styles.fault}>
              {fault}
            </p>
          )}
          <Button onClick={finish}>Cancel</Button>
          <Button ref={confirm} type="submit" form={formId} tone="primary" disabled={busy || !fields.title.trim()}>
            {node ? 'Save' : `Create ${word}`}
          </Button>
        </>
      }
    >
      <form id={formId} className={styles.form} onSubmit={submit}>
        <TextField
          ref={node ? undefined : selectKept}
          label="Name"
          value={fields.title}
          placeholder={isDesk ? 'What will you work on?' : 'What belongs together here?'}
          disabled={isFixed}
          onChange={(title) => set({ title })}
        />
        {!node && isDesk && (
          <>
            <div className={styles.pair}>
              <SelectField label="Where" value={place} disabled={isFixed} onChange={choosePlace}>
                <option value={TOP}>No room</option>
                {openDesk && <option value={openDesk.id}>This desk, as a focus task</option>}
                {rooms.map((room) => (
                  <option key={room.value} value={room.value}>
                    {room.label}
                  </option>
                ))}
                <option value={NEW_ROOM}>New room…</option>
              </SelectField>
              {place === NEW_ROOM && (
                <TextField
                  ref={selectKept}
                  label="Name of the new room"
                  autoFocus={asksForRoom}
                  value={roomName}
                  disabled={isFixed}
                  error={misses && !roomName.trim() && 'Give the new room a name.'}
                  onChange={(next) => set({ roomName: next })}
                />
              )}
            </div>
            <TemplatePicker
              chosen={template}
              disabled={isFixed}
              onChoose={(next) => {
                setTemplate(next)
                if (next && !fields.title.trim()) set({ title: next.name })
              }}
            />
            <TextArea
              label="Put on it"
              rows={2}
              value={lines}
              disabled={isFixed}
              hint={`One sticky note a line. A web address becomes a browser.${template ? ` They stand below what “${template.name}” brings.` : ''}`}
              onChange={(next) => set({ lines: next })}
            />
          </>
        )}
        {showsMore ? (
          <>
            <TextArea
              ref={description}
              label="Description"
              rows={2}
              value={fields.description}
              disabled={isFixed}
              onChange={(description) => set({ description })}
            />
            {isDesk && (
              <div className={styles.pair}>
                <TextField
                  label="Estimate in minutes"
                  inputMode="numeric"
                  value={fields.estimate}
                  disabled={isFixed}
                  hint={
                    minutes || !fields.estimate.trim()
                      ? accuracy && minutes && `Going by your finished desks: ${calibrateEstimate(accuracy, minutes)} minutes.`
                      : 'Not understood yet. “90”, “2h” and “3 days” are.'
                  }
                  onChange={(estimate) => set({ estimate })}
                />
                <TextField label="Due" type="date" value={fields.dueDay} disabled={isFixed} onChange={(dueDay) => set({ dueDay })} />
              </div>
            )}
            <div className={styles.axes}>
              <AxisDotPicker
                label="Urgency"
                hint="How soon it matters"
                value={fields.priority}
                onChange={(priority) => set({ priority })}
              />
              <AxisDotPicker
                label="Interest"
                hint="How much it draws you"
                value={fields.interest}
                onChange={(interest) => set({ interest })}
              />
              <AxisDotPicker
                label="Importance"
                hint="How much depends on it"
                value={fields.importance}
                onChange={(importance) => set({ importance })}
              />
            </div>
          </>
        ) : (
          <Button tone="plain" small icon="tune" className={styles.more} onClick={showMore}>
            Description, due date and more
          </Button>
        )}
      </form>
    </Dialog>
  )
}
