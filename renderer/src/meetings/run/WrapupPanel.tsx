// What came out of a call or meeting that was written down, and what the user makes of it.
import { useEffect, useMemo, useState } from 'react'
import type { AppliedProposal } from '../../../../shared/assistant/types.ts'
import type { FileEntry } from '../../../../shared/records/file.ts'
import { ProposalCardList } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { openDeskId } from '../../lib/services/openDesk.ts'
import { openMeetingRecord } from '../meetingsStore.ts'
import { CarriedList } from '../record/CarriedList.tsx'
import { CommitmentsPanel } from '../record/CommitmentsPanel.tsx'
import styles from './WrapupPanel.module.css'
import { useWrapupStore } from './wrapup.ts'

export default function WrapupPanel() {
  const { status, title, step, error, needsApiKey, meetingId, again, dismiss } = useWrapupStore()
  const showRecord = () => {
    dismiss()
    if (meetingId) openMeetingRecord(meetingId)
  }
  return (
    <ModalDialog label={`${title || 'Conversation'}: Wrap-up`} className={styles.panel} testId="wrapup" onClose={dismiss}>
      <header>
        <h2>{title || 'Conversation'}</h2>
        <span>Wrap-up</span>
        <IconButton icon="close" label="Close" onClick={dismiss} />
      </header>
      <div className={styles.body}>
        {status === 'processing' && (
          <p className={styles.step} role="status">
            <SymbolIcon name="progress_activity" size={18} className={styles.turning} />
            {step || 'Working…'}
          </p>
        )}
        {error && (
          <p className={styles.error} role="alert">
            {error}
            {needsApiKey && <small>Settings → AI → API keys</small>}
          </p>
        )}
        {status === 'review' && <Review />}
      </div>
      <footer>
        {status === 'processing' && <small>You can close this and go on. It comes back when it is done.</small>}
        {(status === 'error' || (status === 'review' && error)) && <Button onClick={() => void again()}>Try again</Button>}
        {meetingId && status !== 'processing' && <Button onClick={showRecord}>Open the meeting</Button>}
        <Button onClick={dismiss}>{status === 'review' ? 'Done' : 'Close'}</Button>
      </footer>
    </ModalDialog>
  )
}

function Review() {
  const { title, summary, commitments, carried, lastMeeting, meetingId, deskNodeId, proposals, error } = useWrapupStore()
  const [isFiled, setFiled] = useState(false)
  return (
    <>
      {carried.length > 0 && <CarriedList items={carried} lastTitle={lastMeeting?.title} lastAt={lastMeeting?.createdAt} />}
      {!isFiled && commitments.length > 0 && meetingId && (
        <CommitmentsPanel
          commitments={commitments}
          meetingId={meetingId}
          meetingTitle={title}
          deskNodeId={deskNodeId}
          onFiled={() => setFiled(true)}
        />
      )}
      {(summary || !error) && (
        <section>
          <h3>Summary</h3>
          <p className={styles.summary}>{summary || 'No summary was produced for this conversation.'}</p>
        </section>
      )}
      <Deliverables key={proposals.map(({ id }) => id).join()} />
    </>
  )
}

const ROOT = 'root'

function Deliverables() {
  const { proposals, folderId, folderName, meetingId, transcriptDocId, error } = useWrapupStore()
  const [folders, setFolders] = useState<readonly FileEntry[]>([])
  const [destination, setDestination] = useState(folderId ?? ROOT)
  const [gone, setGone] = useState<ReadonlySet<string>>(new Set())
  const [applied, setApplied] = useState<Readonly<Record<string, AppliedProposal>>>({})
  const [desk] = useState(openDeskId)
  useEffect(() => {
    let isHere = true
    void api.fileManager.list(null).then(
      (entries) => isHere && setFolders(entries.filter(({ kind, id }) => kind === 'folder' && id !== folderId)),
      (fault: unknown) => console.warn('[meetings] the folders could not be read:', fault),
    )
    return () => {
      isHere = false
    }
  }, [folderId])
  const waiting = useMemo(() => proposals.filter(({ id }) => !gone.has(id)), [proposals, gone])
  return (
    <>
      {folderId && transcriptDocId && (
        <section>
          <p className={styles.quiet}>Transcript saved in {folderName}.</p>
          {proposals.length > 0 && (
            <SelectField
              label="Add deliverables to"
              value={destination}
              onChange={setDestination}
              options={[
                { value: folderId, label: `${folderName} (this meeting)` },
                { value: ROOT, label: 'Workspace root' },
                ...folders.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          )}
        </section>
      )}
      {/* Where nobody looked, nothing can have come out. */}
      {(proposals.length > 0 || !error) && (
        <section>
          <h3>Deliverables{proposals.length > 0 && ` (${proposals.length})`}</h3>
          {proposals.length ? (
            <ProposalCardList
              proposals={waiting}
              activeTaskId={desk}
              destinationFolderId={destination === ROOT ? null : destination}
              workItemSource={{ sourceType: 'meeting', sourceRef: meetingId }}
              appliedProposals={applied}
              onApplied={(id, report) => setApplied((before) => ({ ...before, [id]: report }))}
              onUnapplied={(id) => setApplied(({ [id]: _, ...others }) => others)}
              onConsume={(id) => setGone((before) => new Set([...before, id]))}
            />
          ) : (
            <p className={styles.quiet}>Nothing actionable came out of this conversation.</p>
          )}
        </section>
      )}
    </>
  )
}
