// A mention inside text: it shows what it names, and opens it.
import type { Mention } from '../../../../shared/mentions/mentions.ts'
import { SymbolIcon } from '../icons/SymbolIcon.tsx'
import { useDocumentsStore } from '../stores/documents.ts'
import { useNodeStore } from '../stores/nodes.ts'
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

/** What was mentioned may have been renamed since. */
function useNameNow({ id, title }: Mention): string {
  const isThis = (one: { id: string }) => one.id === id
  const place = useNodeStore(({ nodes }) => nodes.find(isThis)?.title)
  const document = useDocumentsStore(({ list }) => list.find(isThis)?.title)
  return place || document || title
}

export function MentionChip({ mention }: { mention: Mention }) {
  const isOpenable = canOpenMention(mention)
  const title = useNameNow(mention)
  return (
    <button
      type="button"
      className={styles.chip}
      disabled={!isOpenable}
      data-tip={isOpenable ? `Open ${title}` : title}
      onClick={(event) => {
        event.stopPropagation()
        openMention(mention)
      }}
    >
      <SymbolIcon name={MENTION_ICONS[mention.kind] ?? 'link'} size={14} />
      <span>{title}</span>
    </button>
  )
}
