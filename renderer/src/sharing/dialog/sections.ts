// Parts of the share dialog that other services add: people first, then the link. Each stands in a `*.share.tsx` below `sharing/`.
import type { ComponentType } from 'react'
import type { ShareSubject } from '../../lib/services/shareDialog.ts'

export interface ShareSection {
  kinds: readonly ShareSubject['kind'][]
  Section: ComponentType<{ subject: ShareSubject }>
}
const files = import.meta.glob<{ shareSection: ShareSection }>('../**/*.share.tsx', { eager: true })

export const sectionsFor = (kind: ShareSubject['kind']): [name: string, section: ShareSection][] =>
  Object.entries(files)
    .map(([name, { shareSection }]): [string, ShareSection] => [name, shareSection])
    .filter(([, { kinds }]) => kinds.includes(kind))
