// One model for this device: its size, whether the computer can run it, and its download.
import { useEffect, useState } from 'react'
import type { LocalAiStatus, LocalModelTierStatus, ModelDownloadProgress } from '../../../../shared/ai/status.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Radio } from '../../lib/kit/Check.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Progress } from '../../lib/kit/Progress.tsx'
import { gigabytes, plural } from '../panel/format.ts'
import { Note } from '../panel/pieces.tsx'
import styles from './Ai.module.css'

export type Guard = (action: () => Promise<{ ok: boolean; error?: string }>, done?: string) => Promise<void>
export interface OnDeviceProps {
  status: LocalAiStatus
  busy: boolean
  guard: Guard
}

/** Left free on the disk beside the model. */
const SPARE_BYTES = 1e9
const isRunning = (download: ModelDownloadProgress | null) =>
  download !== null && ['checking', 'downloading', 'verifying'].includes(download.state)

const USUAL_BYTES_A_MINUTE = (50e6 / 8) * 60
const downloadMinutes = (bytes: number) => plural(Math.max(1, Math.round(bytes / USUAL_BYTES_A_MINUTE)), 'minute')

function progressText({ state, error, receivedBytes, totalBytes }: ModelDownloadProgress, ofTier: boolean): string {
  if (state === 'verifying') return 'Checking the file’s checksum…'
  if (state === 'cancelled') return `Paused at ${gigabytes(receivedBytes)}. Download again to resume.`
  if (state === 'error') return error ?? 'The download failed.'
  return `${gigabytes(receivedBytes)} of ${gigabytes(totalBytes)}${ofTier ? '' : ' (search model)'}`
}

/** A download goes on in the core while nobody looks, so the status is where it begins. */
function useDownload(known: ModelDownloadProgress | null) {
  const [download, setDownload] = useState(known)
  // One that was stopped is no longer known to the core, and still tells how far it came.
  useEffect(() => setDownload((last) => known ?? (last?.state === 'cancelled' ? last : null)), [known])
  useEffect(() => api.localAi.onProgress(setDownload), [])
  return download
}

export function TierCard({ tier, status, busy, guard }: OnDeviceProps & { tier: LocalModelTierStatus }) {
  const download = useDownload(status.download)
  const { ramGB, freeDiskBytes } = status
  const active = tier.id === status.activeTier
  const short = freeDiskBytes !== null && !tier.installed && freeDiskBytes < tier.sizeBytes + SPARE_BYTES
  const own = download?.tierId === tier.id ? download : null
  const bytes = tier.sizeBytes + (status.embeddings.installed ? 0 : status.embeddings.sizeBytes)
  return (
    <div className={styles.tier} data-active={active || undefined} data-testid={`model-${tier.id}`}>
      <div className={styles.tierHead}>
        <Radio
          name="local-ai-tier"
          label={tier.name}
          checked={active}
          disabled={busy || !tier.offered}
          onChange={() => void guard(() => api.localAi.setTier(tier.id))}
        />
        {tier.id === status.recommendedTier && <Chip tone="accent">Recommended for {ramGB} GB</Chip>}
        <span>{gigabytes(tier.sizeBytes)}</span>
      </div>
      <p className={styles.small}>
        {tier.id === 'compact'
          ? `For computers with ${tier.minRamGB} GB of memory or more.`
          : `Better answers; for ${tier.recommendedRamGB} GB of memory or more.`}{' '}
        {tier.license} licence · <a href={tier.sourceUrl}>source</a>
      </p>
      {!tier.offered ? (
        <Note tone="warn">
          Needs {tier.minRamGB} GB of memory; this computer has {ramGB} GB.
        </Note>
      ) : (
        short && <Note tone="warn">Not enough free disk space ({gigabytes(freeDiskBytes)} free).</Note>
      )}
      {tier.offered && !tier.installed && !own && (
        <p className={styles.small}>
          Takes {gigabytes(bytes)} on the disk and a one-time download of about {downloadMinutes(bytes)} (at 50 Mbit/s).
        </p>
      )}
      <div className={styles.tierHead}>
        {tier.installed ? (
          <>
            <span>{tier.source === 'bundle' ? 'Included with OmbrixDesk' : 'Downloaded and verified'}</span>
            {tier.source !== 'bundle' && (
              <Button small disabled={busy} onClick={() => void guard(() => api.localAi.deleteModel(tier.id), 'Deleted.')}>
                Delete
              </Button>
            )}
          </>
        ) : own && isRunning(own) ? (
          <Button small onClick={() => void api.localAi.cancelDownload()}>
            Cancel
          </Button>
        ) : (
          <Button
            small
            icon="download"
            disabled={busy || isRunning(download) || !tier.offered || short}
            onClick={() => void guard(() => api.localAi.download(tier.id), 'Downloaded and verified.')}
          >
            Download
          </Button>
        )}
      </div>
      {own && own.state !== 'done' && (
        <>
          <Progress label={`Download of ${tier.name}`} value={own.receivedBytes / Math.max(1, own.totalBytes)} />
          <p className={styles.small}>{progressText(own, own.file === tier.file)}</p>
        </>
      )}
    </div>
  )
}
