// Sets up one place of a TapBoard: how its button looks, what it does, or that it is a folder.
import { useRef, useState } from 'react'
import { newId } from '../../../../shared/newId.ts'
import { defaultActionFor } from '../../../../shared/tapBoard/actions.ts'
import { DECK_PALETTE, MOST_LABEL, type TapBoardButton, type TapBoardConfig, type TapBoardStyle } from '../../../../shared/tapBoard/deck.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useBegunEdits } from '../../lib/kit/begunEdits.ts'
import { Dialog } from '../../lib/kit/Dialog.tsx'
import { Field, TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { Tabs } from '../../lib/kit/Tabs.tsx'
import { askToConfirm, tell } from '../../lib/prompt/prompts.ts'
import { ActionEditor, ConflictBanners } from './ActionEditor.tsx'
import { SlotTile } from './SlotTile.tsx'
import styles from './tapBoard.module.css'

const MOST_IMAGE_BYTES = 262_144
const BUTTON_ICONS = (
  'play_arrow pause skip_next skip_previous volume_up volume_off mic mic_off videocam videocam_off code terminal language lock lock_open ' +
  'mail chat forum phone folder description edit check close add remove arrow_forward arrow_back refresh settings tune palette ' +
  'home work music_note movie photo_camera image open_in_new launch star favorite thumb_up lightbulb auto_awesome bolt ' +
  'science school sports_esports restaurant coffee'
).split(' ')
const TABS = [
  { value: 'button', label: 'Button' },
  { value: 'action', label: 'Action' },
  { value: 'folder', label: 'Folder' },
] as const

export interface SlotEditorProps {
  /** Of all boards and pages: a new button that was begun there is kept under this name. */
  place: string
  slot: number
  button: TapBoardButton | null
  deck: TapBoardConfig
  /** Null empties the place. */
  onSave: (button: TapBoardButton | null) => void
  onCancel: () => void
  onMakeFolder: (label: string, style: TapBoardStyle) => void
}

const readImage = (file: File): Promise<string> =>
  new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(file)
  })

function Look({
  label,
  style,
  onLabel,
  onStyle,
}: {
  label: string
  style: TapBoardStyle
  onLabel: (label: string) => void
  onStyle: (style: TapBoardStyle) => void
}) {
  const chooser = useRef<HTMLInputElement>(null)
  const takeImage = async (file: File | undefined) => {
    if (!file) return
    if (file.size > MOST_IMAGE_BYTES)
      return tell({ title: 'Image is too big', body: 'The maximum is 256 KB. Try a smaller image or use an icon.' })
    onStyle({ ...style, image: await readImage(file) })
  }
  return (
    <div className={styles.look}>
      <TextField label="Label" placeholder="e.g. Spotify" maxLength={MOST_LABEL} value={label} onChange={onLabel} />
      <Field label="Color">
        {() => (
          <div className={styles.palette}>
            {DECK_PALETTE.map((color) => (
              <button
                key={color}
                type="button"
                title={color}
                aria-label={color}
                aria-pressed={style.color === color}
                style={{ background: color }}
                onClick={() => onStyle({ ...style, color })}
              />
            ))}
          </div>
        )}
      </Field>
      <Field label="Icon">
        {(ids) => (
          <>
            <div className={styles.icons}>
              {BUTTON_ICONS.map((icon) => (
                <button
                  key={icon}
                  type="button"
                  title={icon}
                  aria-label={icon}
                  aria-pressed={style.icon === icon}
                  onClick={() => onStyle({ ...style, icon })}
                >
                  <SymbolIcon name={icon} size={18} />
                </button>
              ))}
            </div>
            <input
              {...ids}
              type="text"
              className="zv-field"
              placeholder="or type any Material Symbol name"
              value={style.icon}
              onChange={(event) => onStyle({ ...style, icon: event.target.value.trim() })}
            />
          </>
        )}
      </Field>
      <div className={styles.lastRow}>
        <Field label="Custom image (optional)" hint={style.image ? 'Image overrides the icon' : undefined}>
          {() => (
            <div className={styles.choices}>
              <input
                ref={chooser}
                type="file"
                hidden
                accept="image/png,image/jpeg,image/webp,image/svg+xml"
                onChange={(event) => {
                  void takeImage(event.target.files?.[0])
                  event.target.value = ''
                }}
              />
              <Button small onClick={() => chooser.current?.click()}>
                Choose an image
              </Button>
              {style.image && (
                <Button small tone="plain" onClick={() => onStyle({ icon: style.icon, color: style.color })}>
                  Clear
                </Button>
              )}
            </div>
          )}
        </Field>
        <Field label="Preview">
          {() => (
            <div className={styles.preview}>
              <SlotTile isStill slot={0} button={{ id: '', kind: 'action', label, style, action: { type: 'delay', ms: 0 } }} />
            </div>
          )}
        </Field>
      </div>
    </div>
  )
}

export function SlotEditor({ place, slot, button, deck, onSave: onSaved, onCancel, onMakeFolder }: SlotEditorProps) {
  const isFolder = button?.kind === 'folder'
  const [tab, setTab] = useState<(typeof TABS)[number]['value']>(isFolder ? 'folder' : 'button')
  const start = () => ({
    label: button?.label ?? '',
    style: button?.style ?? { icon: 'play_arrow', color: DECK_PALETTE[0] },
    action: button?.kind === 'action' ? button.action : defaultActionFor('open-app'),
  })
  const { edits, set, isChanged, forget } = useBegunEdits(`button ${button?.id ?? place}`, start)
  const { label, style, action } = edits
  const cancel = () => {
    forget()
    onCancel()
  }
  const leave = async () => {
    if (!isChanged || (await askToConfirm({ title: 'Discard your changes?', confirmLabel: 'Discard', danger: true }))) cancel()
  }
  const onSave: typeof onSaved = (next) => {
    forget()
    onSaved(next)
  }
  const makeFolder = () => {
    forget()
    onMakeFolder(label, style)
  }
  const save = () => {
    if (isFolder) return onSave({ ...button, label, style })
    // The user has seen what it does.
    const { unseen: _, ...known } = button ?? {}
    onSave({ ...known, id: button?.id ?? newId(), kind: 'action', label, style, action })
  }
  return (
    <Dialog
      title={`Slot ${slot + 1}${isFolder ? ' — Folder' : ''}`}
      width={520}
      onClose={() => void leave()}
      onEnter={save}
      corner={button && <IconButton icon="delete" label="Remove this button" onClick={() => onSave(null)} />}
      actions={
        <>
          <Button onClick={cancel}>Cancel</Button>
          <Button tone="primary" onClick={save}>
            Save
          </Button>
        </>
      }
    >
      <Tabs label="Part of the button" value={tab} options={TABS} onChange={setTab} />
      <div className={styles.editor}>
        {tab === 'button' && (
          <Look label={label} style={style} onLabel={(next) => set({ label: next })} onStyle={(next) => set({ style: next })} />
        )}
        {tab === 'action' &&
          (isFolder ? (
            <p>
              This is a folder button — clicking it opens the folder's page instead of running an action. Use the Folder tab to rename it,
              or remove and re-add as a regular button.
            </p>
          ) : (
            <>
              <ConflictBanners action={action} deck={deck} buttonId={button?.id} />
              <ActionEditor action={action} onChange={(next) => set({ action: next })} />
            </>
          ))}
        {tab === 'folder' && (
          <>
            <p>
              Convert this slot into a folder. Folders contain another full 30-button grid — nest as deep as you need to organise your
              buttons.
            </p>
            {isFolder ? (
              <p>This slot is already a folder. Click outside to close, or use the Button tab to rename / restyle it.</p>
            ) : (
              <Button icon="create_new_folder" onClick={makeFolder}>
                Make this slot a folder
              </Button>
            )}
            <small>
              Tip: name the folder after a category — "Audio", "Dev tools", "Streaming", "Workflows" — so you can find it at a glance.
            </small>
          </>
        )}
      </div>
    </Dialog>
  )
}
