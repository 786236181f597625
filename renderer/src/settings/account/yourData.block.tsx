// A copy of what the service holds, and of what this computer holds.
import { useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { exportAccountData, supportAddress } from '../../lib/cloud/account.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { flushPage } from '../../lib/link/flush.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useCapabilitiesStore } from '../../lib/stores/capabilities.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { missingFiles } from '../data/outcome.ts'
import { Buttons, Group, Note } from '../panel/pieces.tsx'

type Outcome = { tone: 'good' | 'bad'; text: string } | null
const lastPart = (path: string) => path.split(/[/\\]/).at(-1)
const HELD =
  'What our server holds comes as one ZIP: account and settings, synced workspace and documents, organisations you created, messages, comments, shares, the usage data and crash reports you chose to send, sign-in history and uploaded files. Passwords and other sign-in secrets are left out.'

async function saveServerCopy(token: string): Promise<Outcome> {
  const data = await exportAccountData(token)
  if (!data.ok) return { tone: 'bad', text: data.message }
  const saved = await api.account.saveExport(data.bytes, data.fileName)
  if (saved.ok) return { tone: 'good', text: `Saved ${lastPart(saved.path)}.` }
  return saved.canceled ? null : { tone: 'bad', text: 'The file could not be saved there. Choose another folder and try again.' }
}

async function saveLocalCopy(): Promise<Outcome> {
  // What is typed and not yet saved belongs into the backup too.
  await flushPage()
  const answer = await api.backup.export()
  if (answer.ok) {
    const name = lastPart(answer.path ?? '') || 'the backup'
    return answer.leftOut
      ? { tone: 'bad', text: `Saved ${name}, but ${missingFiles(answer.leftOut)}.` }
      : { tone: 'good', text: `Saved ${name}.` }
  }
  return 'canceled' in answer && answer.canceled
    ? null
    : { tone: 'bad', text: 'The backup could not be saved there. Choose another folder and try again.' }
}

function YourData() {
  const sessionToken = useAccountStore((state) => state.sessionToken)
  const canExport = useCapabilitiesStore((state) => state.account_export)
  const [running, setRunning] = useState<'server' | 'local' | null>(null)
  const [outcome, setOutcome] = useState<Outcome>(null)
  if (!sessionToken) return null
  const run = async (what: 'server' | 'local', work: () => Promise<Outcome>) => {
    setRunning(what)
    setOutcome(null)
    try {
      setOutcome(await work())
    } catch (error) {
      setOutcome({ tone: 'bad', text: error instanceof Error ? error.message : 'That did not work. Please try again.' })
    } finally {
      setRunning(null)
    }
  }
  const ask = `For a copy of what our server holds, write ${supportAddress ? `to ${supportAddress} from your account’s address` : 'to the people who run your account service'}.`
  return (
    <Group title="Your data" text="Keep your own copy at any time." testId="account-data">
      <Note>{canExport ? HELD : ask} A backup of this computer holds the work kept here.</Note>
      <Buttons>
        {canExport && (
          <Button icon="download" disabled={running !== null} onClick={() => void run('server', () => saveServerCopy(sessionToken))}>
            {running === 'server' ? 'Preparing…' : 'Download what our server holds (.zip)'}
          </Button>
        )}
        <Button icon="save" disabled={running !== null} onClick={() => void run('local', saveLocalCopy)}>
          {running === 'local' ? 'Saving…' : 'Back up this computer (.zvbackup)'}
        </Button>
      </Buttons>
      {outcome && <Note tone={outcome.tone}>{outcome.text}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'account', order: 20, component: YourData }
