// Chooses files of this computer where the desktop offers no dialog for it.
import { useEffect, useRef, useState } from 'react'
import { Button } from '../kit/Button.tsx'
import { Dialog } from '../kit/Dialog.tsx'
import { TextField } from '../kit/Field.tsx'
import { moveFocus } from '../kit/moveFocus.ts'
import { Row } from '../kit/Row.tsx'
import { files, type Picking, useAsked } from './asked.ts'
import styles from './native.module.css'

interface Entry {
  name: string
  folder: boolean
  size: number
  changed: number
}
interface Listing {
  folder: string
  parent: string
  entries: Entry[]
  error?: string
}
interface Place {
  label: string
  icon: string
  path: string
}

export default function FilePicker() {
  const picking = useAsked((asked) => asked.picking)
  return picking && <Picker wanted={picking.wanted} answer={picking.answer} />
}

const order = (a: Entry, b: Entry) => Number(b.folder) - Number(a.folder) || a.name.localeCompare(b.name, undefined, { numeric: true })
const size = (bytes: number) =>
  bytes < 1e3 ? `${bytes} B` : bytes < 1e6 ? `${Math.round(bytes / 1e3)} kB` : `${(bytes / 1e6).toFixed(1)} MB`

function Picker({ wanted, answer }: { wanted: Picking; answer: (paths: string[]) => void }) {
  const { what, title, message, filters } = wanted
  const [listing, setListing] = useState<Listing | null>(null)
  const [places, setPlaces] = useState<Place[]>([])
  const [chosen, setChosen] = useState<readonly string[]>([])
  const [name, setName] = useState(wanted.name)
  const [replacing, setReplacing] = useState(false)
  const saving = what === 'save'

  const go = (folder: string) =>
    void files('list', folder, filters).then((found) => {
      setListing(found as Listing)
      setChosen([])
      setReplacing(false)
    })
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the folder it opens with
  useEffect(() => {
    go(wanted.folder)
    void files('places').then((found) => setPlaces(found as Place[]))
  }, [])

  const list = useRef<HTMLDivElement>(null)
  // The row of the folder that was opened is gone, and the keyboard would be nowhere.
  useEffect(() => {
    const rows = list.current
    if (listing && document.activeElement === document.body)
      (rows?.querySelector('button') ?? rows?.parentElement?.querySelector('button'))?.focus()
  }, [listing])

  const folder = listing?.folder ?? wanted.folder
  const slash = folder.includes('\\') ? '\\' : '/'
  const pathOf = (entry: string) => (folder.endsWith(slash) ? folder + entry : folder + slash + entry)
  const entries = [...(listing?.entries ?? [])].sort(order).filter((entry) => what !== 'folder' || entry.folder)

  const finish = () => {
    if (!saving) return answer(chosen.length ? chosen.map(pathOf) : [folder])
    const extension = filters?.[0]?.extensions[0]
    const end = extension && extension !== '*' ? `.${extension.toLowerCase()}` : ''
    const has = (ends: string) => name.toLowerCase().endsWith(ends)
    // Only the name before it is marked: who writes all of it anew has it twice.
    const full = !end || (has(end) && !has(end + end)) ? name : has(end) ? name.slice(0, -end.length) : `${name}.${extension}`
    if (!replacing && listing?.entries.some((entry) => entry.name === full)) return setReplacing(true)
    answer([pathOf(full)])
  }
  /** With all between it and the one that was chosen first, which stays the first. */
  const chooseUpTo = (last: string) => {
    const names = entries.flatMap((entry) => (entry.folder ? [] : entry.name))
    const first = chosen[0] ?? last
    const [from = 0, to = 0] = [names.indexOf(first), names.indexOf(last)].sort((a, b) => a - b)
    setChosen([first, ...names.slice(from, to + 1).filter((one) => one !== first)])
  }
  const press = (entry: Entry, { ctrlKey, metaKey, shiftKey }: Pick<MouseEvent, 'ctrlKey' | 'metaKey' | 'shiftKey'>) => {
    if (saving && !entry.folder) setName(entry.name)
    if (entry.folder && what !== 'folder') return go(pathOf(entry.name))
    const among = chosen.includes(entry.name)
    if (what === 'files' && shiftKey) chooseUpTo(entry.name)
    else if (what === 'files' && (ctrlKey || metaKey))
      setChosen(among ? chosen.filter((one) => one !== entry.name) : [...chosen, entry.name])
    else setChosen([entry.name])
  }
  const isPath = /[/\\]/.test(name)
  const ready = saving ? name.trim() !== '' && !isPath : what === 'folder' || chosen.length > 0

  return (
    <Dialog
      title={title}
      width={640}
      z={400}
      closeOnBackdrop={false}
      testId="file-picker"
      onClose={() => answer([])}
      actions={
        <>
          <Button onClick={() => answer([])}>Cancel</Button>
          <Button tone={replacing ? 'danger' : 'primary'} disabled={!ready} onClick={finish}>
            {replacing ? 'Replace' : saving ? 'Save' : what === 'folder' ? 'Choose folder' : 'Open'}
          </Button>
        </>
      }
    >
      {message && <p className={styles.text}>{message}</p>}
      <div className={styles.picker}>
        <div className={styles.path}>
          <Button small icon="arrow_upward" aria-label="Up one folder" onClick={() => listing && go(listing.parent)} />
          <span title={folder}>{`\u200e${folder}`}</span>
        </div>
        <div className={styles.places}>
          {places.map((place) => (
            <Row key={place.path} label={place.label} icon={place.icon} current={place.path === folder} onClick={() => go(place.path)} />
          ))}
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the arrow keys move among its buttons */}
        <div ref={list} className={styles.list} onKeyDown={(event) => moveFocus(event, 'button')}>
          {entries.map((entry) => (
            <Row
              key={entry.name}
              label={entry.name}
              icon={entry.folder ? 'folder' : 'draft'}
              end={entry.folder ? undefined : size(entry.size)}
              current={chosen.includes(entry.name)}
              onClick={(event) => press(entry, event)}
              onDoubleClick={() => (entry.folder ? go(pathOf(entry.name)) : !saving && answer([pathOf(entry.name)]))}
            />
          ))}
          {listing && !entries.length && <p className={styles.empty}>{listing.error ?? 'Nothing to choose in this folder.'}</p>}
        </div>
        {saving && (
          <div className={styles.under}>
            <TextField
              label="Name"
              value={name}
              autoFocus
              onFocus={({ target }) => target.setSelectionRange(0, /\.\w+$/.exec(target.value)?.index ?? target.value.length)}
              error={
                replacing
                  ? 'A file of this name is there already. Replace it?'
                  : isPath
                    ? 'Choose the folder above: a name has no slashes.'
                    : undefined
              }
              onChange={(value) => {
                setName(value)
                setReplacing(false)
              }}
              onKeyDown={(event) => event.key === 'Enter' && ready && finish()}
            />
          </div>
        )}
      </div>
    </Dialog>
  )
}
