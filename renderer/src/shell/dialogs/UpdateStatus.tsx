// A new version on its way, in the footer. It says nothing while there is none.
import { type ReactNode, useEffect, useState } from 'react'
import type { UpdateState } from '../../../../bridge/families/update.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import styles from './UpdateStatus.module.css'

export function shortenUpdateError(message: string): string {
  const line = message.replace(/\s+/g, ' ').trim()
  return line.length > 64 ? `${line.slice(0, 64)}…` : line
}

export function UpdateStatus() {
  const [state, setState] = useState<UpdateState>({ kind: 'idle' })
  useEffect(() => {
    let told = false
    const end = api.update.onState((value) => {
      told = true
      setState(value)
    })
    api.update.getState().then(
      (value) => !told && setState(value),
      () => {},
    )
    return end
  }, [])

  const { kind, version = '', percent = 0, releaseNotes = '', message = '' } = state
  const onMac = api.platform === 'darwin'
  switch (kind) {
    case 'checking':
      return (
        <Said tip="Checking for updates…">
          <i className={styles.dot} />
          Checking…
        </Said>
      )
    case 'available':
      return onMac ? (
        <Offer tip={`Update OmbrixDesk to v${version} and relaunch`} testId="updater-download" run={api.update.downloadAndInstall}>
          Update to v{version}
        </Offer>
      ) : (
        <Said tip={releaseNotes.slice(0, 200) || `v${version} available — downloading`}>Update available · v{version}</Said>
      )
    case 'downloading':
      return (
        <Said>
          <SymbolIcon name="download" size={13} className={styles.working} />
          Downloading · {Math.round(percent)}%
        </Said>
      )
    case 'ready':
      return onMac ? (
        <Said testId="updater-installing">
          <SymbolIcon name="download" size={13} className={styles.working} />
          Installing v{version}
        </Said>
      ) : (
        <Offer tip={releaseNotes.slice(0, 240) || `Install v${version} and restart`} run={api.update.installAndRestart}>
          Install v{version}
        </Offer>
      )
    case 'error': {
      const text = shortenUpdateError(message)
      return (
        <span className={styles.failed}>
          <span data-tip={message || undefined}>{text ? `Update failed: ${text}` : 'Update failed'}</span>
          <button type="button" data-testid="updater-retry" onClick={() => void api.update.check()}>
            retry
          </button>
          ·
          <button
            type="button"
            data-testid="updater-manual-download"
            data-tip="Open the releases page to download and install the latest version manually"
            onClick={() => void openReleases()}
          >
            download manually
          </button>
        </span>
      )
    }
    default:
      return null
  }
}

async function openReleases() {
  const answer = await api.update.openDownload()
  if (!answer.ok) showNotice({ text: answer.error, icon: 'info' })
}

const Said = ({ tip, testId, children }: { tip?: string; testId?: string; children: ReactNode }) => (
  <span className={styles.said} data-tip={tip} data-testid={testId} role="status">
    {children}
  </span>
)

function Offer({ tip, testId, run, children }: { tip: string; testId?: string; run: () => Promise<unknown>; children: ReactNode }) {
  return (
    <button type="button" className={styles.offer} data-tip={tip} data-testid={testId} onClick={() => void run()}>
      {children}
    </button>
  )
}
