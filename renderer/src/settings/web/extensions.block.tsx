/*
 * Lists the browser extensions that are still registered and lets a person remove them. Reading
 * and removing share one message for failures, and each removal is followed by a fresh read, so
 * the rows show what is registered and not what was clicked. With no extensions and no failure to
 * report, the block draws nothing.
 */
import { useCallback, useEffect, useState } from 'react'
import type { ExtensionInfo } from '../../../../bridge/families/browserExtensions.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { hasScreen } from '../../lib/view/screen.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Rows } from '../panel/pieces.tsx'
import styles from './Web.module.css'

/**
 * A refusal can arrive as ok: false, perhaps with a reason, and not only as a rejection. run
 * handles both.
 */
type Answer = { ok: boolean; error?: string }

function Extensions() {
  const [list, setList] = useState<ExtensionInfo[]>([])
  const [isBusy, setBusy] = useState(false)
  const [problem, setProblem] = useState('')
  // A failed read empties the list, yet the block stays visible, because the problem set here
  // keeps the early return below from hiding it.
  const load = useCallback(async () => {
    try {
      setList(await api.browserExtensions.list())
    } catch (fault) {
      setList([])
      setProblem((fault instanceof Error && fault.message) || 'The extensions could not be read.')
    }
  }, [])
  useEffect(() => void load(), [load])

  // Takes a function and not a promise, so the work starts after the old message is cleared, and
  // an error thrown at once is caught as well.
  async function run(work: () => Promise<Answer>, otherwise: string) {
    setBusy(true)
    setProblem('')
    try {
      const answer = await work()
      if (!answer.ok) setProblem(answer.error || otherwise)
    } catch (fault) {
      setProblem((fault instanceof Error && fault.message) || otherwise)
    }
    // Reads the list after a failure too. A good read leaves the problem alone, so the reason for
    // a refusal survives it. The buttons come back only when the new list is in.
    await load()
    setBusy(false)
  }
  // The browser inside takes none: only who brought some along finds them here, to remove them.
  if (!list.length && !problem) return null
  const { remove } = api.browserExtensions
  return (
    <Group
      title="Browser extensions"
      text="The browser inside Ombrix runs no extensions. These came with your data."
      testId="browser-extensions"
    >
      <Rows>
        {list.map(({ path, name, version }) => (
          <div key={path} className={styles.extension}>
            <SymbolIcon name="extension" size={18} className={styles.rests} />
            <div>
              <span>
                {name} {version && <small>{version}</small>}
              </span>
              <small title={path}>{path}</small>
            </div>
            <IconButton
              small
              icon="close"
              label="Remove from Ombrix — the folder on disk is left alone"
              disabled={isBusy}
              onClick={() => void run(() => remove(path), 'That could not be changed.')}
            />
          </div>
        ))}
      </Rows>
      {problem && <Note tone="bad">{problem}</Note>}
    </Group>
  )
}

const Shown = () => hasScreen('connected-app') && <Extensions />

export const block: SettingsBlock = { section: 'advanced', order: 22, component: Shown }
