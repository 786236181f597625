// The part of the share dialog that turns a document into one that several people write in.
import { useEffect, useState } from 'react'
import type { DocComment } from '../../../../shared/records/document.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { openWhenReady } from '../../lib/view/openWhenReady.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { liveSchema, shareDocument } from '../../liveDocuments/index.ts'
import { copyCommentsToLiveDoc, describeCommentCopy } from './copyComments.ts'
import { inviteAll } from './inviteToDocument.ts'
import styles from './people.module.css'
import type { Permission, PickedPerson } from './people.ts'
import { SharePeoplePicker } from './SharePeoplePicker.tsx'

interface LiveDocumentSharingSectionProps {
  documentId: string
  onClose: () => void
}

export function LiveDocumentSharingSection({ documentId, onClose }: LiveDocumentSharingSectionProps) {
  const [comments, setComments] = useState<readonly DocComment[]>([])
  const [withComments, setWithComments] = useState(false)
  const [permission, setPermission] = useState<Permission>('edit')
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState<string | null>(null)
  /** There is something to read before it opens. */
  const [isShared, setIsShared] = useState(false)
  useEffect(() => {
    let isCurrent = true
    api.documents.listComments(documentId).then(
      (list) => isCurrent && setComments(list),
      (error: unknown) => console.warn('[sharing] the comments could not be read:', error),
    )
    return () => {
      isCurrent = false
    }
  }, [documentId])
  const threads = comments.filter(({ parentId }) => !parentId).length

  const open = () => {
    useViewStore.getState().goDocument(documentId)
    onClose()
  }
  const share = async (people: readonly PickedPerson[]) => {
    const refuse = (sentence: string) => {
      setMessage(sentence)
      return { ok: false }
    }
    const { sessionToken: token } = useAccountStore.getState()
    if (!token) return refuse('Sign in to share this file.')
    setBusy(true)
    setMessage(null)
    const ready = openWhenReady()
    try {
      const shared = await shareDocument(token, documentId)
      if (!shared.ok && shared.reason === 'missing') return refuse('Could not load this document.')
      if (!shared.ok) return refuse('Could not start live sharing. Check your connection and that you are signed in.')
      const { liveId, body } = shared
      const copied = withComments && threads ? await copyAll({ token, liveId, body }, comments) : null
      const { failed, waiting } = await inviteAll(token, liveId, people, permission)
      const later = waiting.length
        ? `Access waits for ${waiting.join(', ')} until they sign in with that address. No email is sent from here: tell them yourself.`
        : ''
      const isWorthReading = failed.length > 0 || later || /could not|without a highlight|unresolved/.test(copied ?? '')
      if (!isWorthReading) ready('The document is shared.', open)
      else {
        setIsShared(true)
        setMessage([copied ? `Shared. Comments: ${copied}.` : 'Shared.', later, ...failed].filter(Boolean).join(' '))
      }
      return { ok: true }
    } catch (error) {
      console.error('[sharing] a document could not be shared live:', error)
      return refuse('Could not start live sharing. Check your connection and that you are signed in.')
    } finally {
      setBusy(false)
    }
  }
  return (
    <div className={styles.section} data-testid="document-people">
      <h3>Live sharing (real-time)</h3>
      <p>
        Sharing turns this into a live document everyone edits together, and switches you to the shared copy. Add as many people as you
        like.
      </p>
      <SharePeoplePicker
        permission={permission}
        onPermission={setPermission}
        busy={busy || isShared}
        onShare={share}
        message={message}
        footer={
          threads > 0 && (
            <div>
              <Check
                checked={withComments}
                onChange={setWithComments}
                disabled={busy || isShared}
                label={`Include my comments (${threads})`}
              />
              <p>Everyone you share with will be able to read them.</p>
            </div>
          )
        }
      />
      {isShared && <Button onClick={open}>Open the shared document</Button>}
    </div>
  )
}

async function copyAll(target: { token: string; liveId: string; body: string }, comments: readonly DocComment[]): Promise<string | null> {
  try {
    return describeCommentCopy(await copyCommentsToLiveDoc({ ...target, schema: liveSchema() }, comments))
  } catch (error) {
    console.error('[sharing] the comments could not be copied:', error)
    return 'the comments could not be copied'
  }
}
