// Tags and smart folders as one line under the folder's path. It is there only when there are any, or when a search could become one.
import { useEffect } from 'react'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { Button } from '../lib/kit/Button.tsx'
import { join } from '../lib/kit/join.ts'
import { openMenu } from '../lib/menu/openMenu.ts'
import { askForText } from '../lib/prompt/prompts.ts'
import { attempt } from './actions.ts'
import styles from './FilesView.module.css'
import { useFilesViewStore } from './store/filesView.ts'

const SHOWN = 8

export function TagLine() {
  const { tags, activeTag, smartFolders, activeSmart, search } = useFilesViewStore()
  const { loadTags, loadSmartFolders, openTag, clearTag, openSmart, clearSmart, deleteSmart, createSmart } = useFilesViewStore.getState()
  useEffect(() => attempt(Promise.all([loadTags(), loadSmartFolders()]), 'The tags could not be read'), [loadTags, loadSmartFolders])

  const wanted = search.trim()
  const canSave = !activeSmart && (!!wanted || !!activeTag)
  if (!tags.length && !smartFolders.length && !canSave) return null
  // The one that is open stays in sight.
  const shown = tags.filter(({ tag }, at) => at < SHOWN || tag === activeTag)
  const more = tags.filter((tag) => !shown.includes(tag))
  const save = async () => {
    const name = await askForText({
      title: 'Save as a smart folder',
      label: 'It gathers what matches, also later.',
      initial: wanted || activeTag || '',
      confirmLabel: 'Save',
    })
    if (name) await createSmart(name, activeTag ? [activeTag] : [], wanted)
  }
  return (
    <div className={styles.tags}>
      {smartFolders.map((folder) => (
        <button
          key={folder.id}
          type="button"
          aria-pressed={folder.id === activeSmart?.id}
          className={join(styles.tag, folder.id === activeSmart?.id && styles.tagOn)}
          onClick={() => (folder.id === activeSmart?.id ? clearSmart() : attempt(openSmart(folder)))}
          onContextMenu={(event) => {
            event.preventDefault()
            event.stopPropagation()
            openMenu(event, [
              { label: 'Remove smart folder', icon: 'delete', danger: true, onClick: () => attempt(deleteSmart(folder.id)) },
            ])
          }}
        >
          <SymbolIcon name="folder_special" size={14} />
          {folder.name}
        </button>
      ))}
      {shown.map(({ tag, count }) => (
        <button
          key={tag}
          type="button"
          aria-pressed={tag === activeTag}
          className={join(styles.tag, tag === activeTag && styles.tagOn)}
          onClick={() => (tag === activeTag ? clearTag() : attempt(openTag(tag)))}
        >
          <SymbolIcon name="sell" size={14} />
          {tag}
          <span>{count}</span>
        </button>
      ))}
      {more.length > 0 && (
        <button
          type="button"
          className={styles.tag}
          onClick={(event) =>
            openMenu(
              event.currentTarget,
              more.map(({ tag }) => ({ label: tag, icon: 'sell', onClick: () => attempt(openTag(tag)) })),
            )
          }
        >
          +{more.length} more
        </button>
      )}
      {canSave && (
        <Button small tone="plain" icon="folder_special" onClick={() => attempt(save())}>
          Save as smart folder
        </Button>
      )}
    </div>
  )
}
