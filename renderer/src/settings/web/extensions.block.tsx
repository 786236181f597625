import { useCallback, useEffect, useState } from 'react'
import type { ExtensionInfo } from '../../../../bridge/families/browserExtensions.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { hasScreen } from '../../lib/view/screen.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Rows } from '../panel/pieces.tsx'
import styles from './Web.module.css'

const TOOLBAR = 'This one has a toolbar button, which Ombrix does not draw yet — its content scripts still run.'
type Answer = { ok: boolean; error?: string; cancelled?: true }

function Extensions() {
  const [list, setList] = useState<ExtensionInfo[]>([])
  const [isBusy, setBusy] = useState(false)
  const [problem, setProblem] = useState('')
  const load = useCallback(async () => {
    try {
      setList(await api.browserExtensions.list())
    } catch (fault) {
      setList([])
      setProblem((fault instanceof Error && fault.message) || 'The extensions could not be read.')
    }
  }, [])
  useEffect(() => void load(), [load])

  async function run(work: () => Promise<Answer>, otherwise: string) {
    setBusy(true)
    setProblem('')
    try {
      const answer = await work()
      if (!answer.ok && !answer.cancelled) setProblem(answer.error || otherwise)
    } catch (fault) {
      setProblem((fault instanceof Error && fault.message) || otherwise)
    }
    await load()
    setBusy(false)
  }
  const { pick, setEnabled, remove } = api.browserExtensions
  const failed = 'That could not be changed.'
  return (
    <Group
      title="Browser extensions"
      text="Extensions run in every Ombrix browser surface — the work widget, the panel, the fullscreen browser and your connected apps."
      testId="browser-extensions"
    >
      <Note tone="warn">The browser that Ombrix runs on lets no extension in yet, so a folder that you add is refused.</Note>
      {!list.length && <Note>No extensions installed.</Note>}
      <Rows>
        {list.map(({ path, name, version, enabled, error, browserAction }) => (
          <div key={path} className={styles.extension}>
            <SymbolIcon name="extension" size={18} className={enabled && !error ? styles.runs : styles.rests} />
            <div>
              <span>
                {name} {version && <small>{version}</small>}
              </span>
              <small title={path}>{path}</small>
              {error && <Note tone="bad">{error}</Note>}
              {browserAction && <small>{TOOLBAR}</small>}
            </div>
            <Button small disabled={isBusy} onClick={() => void run(() => setEnabled(path, !enabled), failed)}>
              {enabled ? 'Disable' : 'Enable'}
            </Button>
            <IconButton
              small
              icon="close"
              label="Remove from Ombrix — the folder on disk is left alone"
              disabled={isBusy}
              onClick={() => void run(() => remove(path), failed)}
            />
          </div>
        ))}
      </Rows>
      {problem && <Note tone="bad">{problem}</Note>}
      <div>
        <Button icon="folder_open" disabled={isBusy} onClick={() => void run(pick, 'That folder could not be installed.')}>
          Add an unpacked folder…
        </Button>
      </div>
      <details className={styles.more}>
        <summary>What works, and what does not</summary>
        <ul>
          <li>
            Unpacked folders only — the folder holding <code>manifest.json</code>. The Chrome Web Store cannot install into Ombrix.
          </li>
          <li>
            Content scripts, storage and request blocking work. Manifest V2 works best for now, though Chrome is phasing V2 out; V3
            background workers run but its request-blocking rules are only partly supported.
          </li>
          <li>Toolbar buttons and popups are not drawn yet.</li>
          <li>Anything that manages the browser itself — bookmarks, history, identity — has no equivalent here and will not work.</li>
        </ul>
      </details>
    </Group>
  )
}

const Shown = () => hasScreen('connected-app') && <Extensions />

export const block: SettingsBlock = { section: 'advanced', order: 22, component: Shown }
