// What hangs on a message: a picture, a sound, a film, a file, or the name of something shared.
import type { MessageAttachment } from '../../../../shared/service/messages.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { showNotice } from '../../lib/notice/notices.ts'
import { useMessagingStore } from '../store/messagingStore.ts'
import { openAttachment } from '../store/requests.ts'
import { useAttachment } from './attachments.ts'
import styles from './message.module.css'
import { VoicePlayer } from './VoicePlayer.tsx'

const UNITS = ['bytes', 'KB', 'MB', 'GB']
export function sizeText(bytes: number): string {
  const unit = bytes < 1000 ? 0 : Math.min(UNITS.length - 1, Math.floor(Math.log10(bytes) / 3))
  const value = bytes / 1000 ** unit
  return `${value.toLocaleString(undefined, { maximumFractionDigits: unit && value < 10 ? 1 : 0 })} ${UNITS[unit]}`
}

interface Props {
  conversationId: string
  attachment: MessageAttachment
}

async function openOutside({ conversationId, attachment }: Props): Promise<void> {
  const { token } = useMessagingStore.getState()
  if (token && (await openAttachment(token, conversationId, attachment.id))) return
  showNotice({ text: `“${attachment.name}” could not be opened. It stays in the conversation.`, icon: 'error' }, 8000)
}

export function MessageAttachmentView(props: Props) {
  const { label, name, kind } = props.attachment
  if (kind === 'share') {
    return (
      <span className={styles.shared}>
        <SymbolIcon name="folder_shared" size={18} /> {label || name}
      </span>
    )
  }
  return kind === 'file' ? <FileRow {...props} /> : <Media {...props} />
}

function FileRow({ conversationId, attachment }: Props) {
  const { name, sizeBytes } = attachment
  return (
    <button
      type="button"
      className={styles.file}
      data-tip="Open this file"
      onClick={() => void openOutside({ conversationId, attachment })}
    >
      <SymbolIcon name="description" size={20} />
      <span>
        <strong>{name}</strong>
        <small>{sizeText(sizeBytes)}</small>
      </span>
    </button>
  )
}

function Media({ conversationId, attachment }: Props) {
  const { id, kind, name, durationMs } = attachment
  const address = useAttachment(conversationId, id)
  if (kind === 'voice') return <VoicePlayer address={address} durationMs={durationMs} />
  if (address === null) return <FileRow {...{ conversationId, attachment }} />
  if (kind === 'video') {
    // biome-ignore lint/a11y/useMediaCaption: nobody writes captions for a message
    return <video className={styles.film} src={address} controls playsInline preload="metadata" />
  }
  return (
    <button
      type="button"
      className={styles.picture}
      aria-label={`Open ${name}`}
      onClick={() => void openOutside({ conversationId, attachment })}
    >
      {address && <img src={address} alt={name} loading="lazy" draggable={false} />}
    </button>
  )
}
