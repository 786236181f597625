// The picture of a document type or widget kind.
import { ASSETS } from '../catalogue/assets.ts'
import { EntityIcon } from '../catalogue/EntityIcon.tsx'
import { entityRefForItem, resolveEntityVisual } from '../catalogue/entityVisual.ts'

const refOf = (type: string) => entityRefForItem({ kind: 'document', docType: type }) ?? { kind: 'widget', id: type }

export function hasDocTypeIcon(type: string): boolean {
  const { kind, id } = refOf(type)
  const { asset } = resolveEntityVisual(kind, id)
  return asset !== undefined && asset in ASSETS
}

export const DocTypeIcon = ({ type, size = 18, fallback }: { type: string; size?: number; fallback?: string }) => (
  <EntityIcon {...refOf(type)} size={size} fallback={fallback} />
)
