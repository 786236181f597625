// A new version on its way, in the footer. It says nothing while there is none.
import { type ReactNode, useEffect, useState } from 'react'
import { isObject } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import styles from './UpdateStatus.module.css'

export interface UpdateState {
  kind: 'idle' | 'none' | 'checking' | 'available' | 'downloading' | 'ready' | 'error'
  version?: string
  percent?: number
  releaseNotes?: string
  message?: string
}

const readState = (value: unknown): UpdateState => (isObject(value) && typeof value.kind === 'string' ? (value as never) : { kind: 'idle' })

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
      setState(readState(value))
    })
    api.update.getState().then(
      (value) => !told && setState(readState(value)),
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
            onClick={() => void api.update.openDownload()}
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
