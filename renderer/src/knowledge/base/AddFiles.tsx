// Many files or a whole folder at once. They are stored first; their words follow.
import { useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { tellFolderImport } from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { useKnowledgeStore } from '../knowledgeStore.ts'
import styles from './KnowledgeBase.module.css'

const files = (count: number) => counted(count, 'file')
const messageOf = (fault: unknown) => (fault instanceof Error && fault.message) || 'unknown error'

async function pickFiles(): Promise<string | null> {
  const picked = await api.fileManager.pickFiles(null)
  return picked.length ? `Added ${files(picked.length)} to the Brain` : null
}
async function pickFolder(): Promise<string | null> {
  const taken = await api.fileManager.importFolder(null)
  if (!taken.ok) return null
  // Whoever deletes the original must know what is not here.
  if (taken.skipped || taken.stopped) tellFolderImport(taken)
  return `Added ${files(taken.files)} from the folder to the Brain`
}

export function AddFiles() {
  const [job, setJob] = useState<'files' | 'folder' | null>(null)
  const [message, setMessage] = useState('')
  const run = async (kind: 'files' | 'folder') => {
    setJob(kind)
    setMessage('')
    try {
      const added = await (kind === 'files' ? pickFiles() : pickFolder())
      setMessage(added ? `${added}.` : 'Nothing added.')
      if (added) void takeIn(added)
    } catch (fault) {
      setMessage(`Could not add ${kind}: ${messageOf(fault)}`)
    } finally {
      setJob(null)
    }
  }
  /** Reading them may take a while, and nobody has to wait for it. */
  const takeIn = async (added: string) => {
    const taken = await api.brain.ingestWorkspace().catch(() => null)
    if (!taken) return
    setMessage((shown) => (shown === `${added}.` ? `${added} — ${taken.files} indexed for AI.` : shown))
    await useKnowledgeStore.getState().load()
  }
  return (
    <section className={styles.add}>
      <h2>Add files & folders</h2>
      <Button small icon="upload_file" disabled={job !== null} data-tip="Add many files at once" onClick={() => void run('files')}>
        Files
      </Button>
      <Button
        small
        icon="create_new_folder"
        disabled={job !== null}
        data-tip="Add a whole folder (with its subfolders)"
        onClick={() => void run('folder')}
      >
        Folder
      </Button>
      {message && <p role="status">{message}</p>}
    </section>
  )
}
