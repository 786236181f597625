// The sites on which Ombrix may act without asking.
import { useCallback, useEffect, useState } from 'react'
import type { BrowserConsent } from '../../../../shared/browserAgent/events.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { hasScreen } from '../../lib/view/screen.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Rows } from '../panel/pieces.tsx'
import styles from './Web.module.css'

const ABOUT =
  'Ombrix can drive the in-app browser for you — step by step, visible, and stoppable. The first time it acts on a site, it asks. Sites you answered “Always allow” for are listed here. It never enters passwords or card details, never submits sign-in or payment forms, and never moves files — those parts are always yours. Each run shows its own cost in the panel; the total is in the AI usage summary, under AI.'

/**
 * Gives an empty string for a time that cannot be parsed. For “soon” getTime is NaN, and the row
 * shows no date where it would otherwise read “Invalid Date”. The undefined locale means the
 * default one of the runtime.
 */
function shortDate(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? '' : date.toLocaleDateString(undefined, { dateStyle: 'medium' })
}

function Consents() {
  // Null means not read yet, an empty array means read and empty. The note about no sites needs
  // the second, so it does not flash up while the list is on its way.
  const [sites, setSites] = useState<BrowserConsent[] | null>(null)
  const [problem, setProblem] = useState('')
  // A failed read sets only the message and leaves the sites as they were. The message goes once a
  // read succeeds. The empty dependency list keeps the function the same, so the effect below runs
  // load when the block mounts and not at every render.
  const load = useCallback(async () => {
    try {
      setSites(await api.browserAgent.listConsent())
      setProblem('')
    } catch {
      setProblem('The list of sites could not be read.')
    }
  }, [])
  useEffect(() => void load(), [load])
  // The list is read again after a success, not edited here, so it shows what is really stored.
  // The second handler answers for a failed revoke alone, as load deals with its own errors; the
  // host then stays in the list.
  const revoke = (host: string) =>
    api.browserAgent.revokeConsent(host).then(load, () => setProblem(`${host} could not be taken off the list. Please try again.`))
  return (
    <Group title="Ombrix on the web" text={ABOUT} testId="browser-consents">
      {sites && !sites.length && <Note>No sites yet — Ombrix asks the first time it acts somewhere.</Note>}
      <Rows>
        {sites?.map(({ host, grantedAt }) => (
          <div key={host} className={styles.app}>
            <SymbolIcon name="public" size={18} />
            <span>{host}</span>
            <small>{shortDate(grantedAt)}</small>
            <Button small onClick={() => void revoke(host)}>
              Revoke
            </Button>
          </div>
        ))}
      </Rows>
      {problem && <Note tone="bad">{problem}</Note>}
    </Group>
  )
}

const Shown = () => hasScreen('browser') && <Consents />

export const block: SettingsBlock = { section: 'advanced', order: 24, component: Shown }
