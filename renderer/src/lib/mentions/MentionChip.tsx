// A mention inside text: it shows what it names, and opens it.
import type { Mention } from '../../../../shared/mentions/mentions.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import styles from './mentions.module.css'
import { canOpenMention, openMention } from './openMention.ts'

export const MENTION_ICONS: Readonly<Record<string, string>> = {
  desk: 'space_dashboard',
  room: 'folder',
  widget: 'widgets',
  document: 'description',
  file: 'draft',
  folder: 'folder',
  person: 'person',
}

export function MentionChip({ mention }: { mention: Mention }) {
  const isOpenable = canOpenMention(mention)
  return (
    <button
      type="button"
      className={styles.chip}
      disabled={!isOpenable}
      data-tip={isOpenable ? `Open ${mention.title}` : mention.title}
      onClick={(event) => {
        event.stopPropagation()
        openMention(mention)
      }}
    >
      <SymbolIcon name={MENTION_ICONS[mention.kind] ?? 'link'} size={14} />
      <span>{mention.title}</span>
    </button>
  )
}
