// Where a document is filed, and the way to file it elsewhere.
import { type MouseEvent, useCallback, useEffect, useState } from 'react'
import type { FileLocation } from '../../../shared/records/file.ts'
import { api } from '../lib/api/index.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { join } from '../lib/kit/join.ts'
import { openMenu } from '../lib/menu/openMenu.ts'
import { showNotice } from '../lib/notice/notices.ts'
import styles from './DocFiledInChip.module.css'

interface DocFiledInChipProps {
  documentId: string
  compact?: boolean
  className?: string
}

const MOST = 40

export function DocFiledInChip({ documentId, compact, className }: DocFiledInChipProps) {
  const [place, setPlace] = useState<FileLocation | null | 'loading'>('loading')
  const load = useCallback(async () => {
    const found = await api.fileManager.locateDocument(documentId).catch(() => null)
    return found
  }, [documentId])
  useEffect(() => {
    let isCurrent = true
    setPlace('loading')
    void load().then((found) => isCurrent && setPlace(found))
    return () => {
      isCurrent = false
    }
  }, [load])

  const file = async (folderId: string | null) => {
    try {
      await api.fileManager.fileDocument(documentId, folderId)
      setPlace(await load())
    } catch (error) {
      console.error('[documents] could not file a document', error)
      showNotice({ text: 'The document could not be filed there.', icon: 'warning' }, 8000)
    }
  }
  const choose = async (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation()
    const button = event.currentTarget
    const folders = await api.fileManager.folders().catch(() => [])
    const rows = folders.slice(0, MOST).map(({ id, name }) => ({ label: name, icon: 'folder', onClick: () => file(id) }))
    openMenu(button, [{ label: 'Top level', icon: 'home_storage', onClick: () => file(null) }, ...rows], { label: 'File this document' })
  }

  if (place === 'loading') return <span className={join(styles.chip, className)}>…</span>
  const path = place ? place.path.map(({ name }) => name).join(' › ') || 'Top level' : ''
  const words = place ? `${compact ? '' : 'Filed in '}${path}` : compact ? 'File it' : 'Not filed — file it'
  return (
    <button
      type="button"
      className={join(styles.chip, !place && styles.loose, className)}
      data-tip={place ? `Filed in ${path} — click to move` : 'Not filed yet — click to file it'}
      data-testid="doc-filed-in"
      onClick={(event) => void choose(event)}
    >
      <SymbolIcon name={place ? 'folder' : 'folder_off'} size={13} />
      {words}
    </button>
  )
}
