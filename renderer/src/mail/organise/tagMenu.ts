import type { InboxItem } from '../../../../shared/records/mail.ts'
import { openMenu } from '../../lib/menu/openMenu.ts'
import { carriesTag, useMailTagStore } from '../store/tagStore.ts'
import type { TagSubject } from './MailTagEditor.tsx'

/** Each tag can be put on the message or taken off it, whatever its rules say. */
export function openTagMenu(button: Element, message: InboxItem, onEdit: (subject: TagSubject) => void): void {
  const { tags, pin, exclude } = useMailTagStore.getState()
  const rows = tags.map((tag) => {
    const checked = carriesTag(message, tag)
    return { label: tag.name, icon: 'label', checked, onClick: () => (checked ? exclude : pin)(tag.id, message.uid) }
  })
  const seed = { name: message.fromName || message.fromAddress, from: message.fromAddress ? [message.fromAddress] : [] }
  openMenu(
    button,
    [
      ...(rows.length ? rows : [{ label: 'No tags yet.', disabled: true }]),
      { separator: true },
      { label: 'New tag from this sender', icon: 'new_label', onClick: () => onEdit({ tag: null, seed }) },
    ],
    { label: 'Tags' },
  )
}
