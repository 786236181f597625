// The picture of a document type or widget kind.
import { EntityIcon } from '../catalogue/EntityIcon.tsx'
import { entityRefForItem } from '../catalogue/entityVisual.ts'

const refOf = (type: string) => entityRefForItem({ kind: 'document', docType: type }) ?? { kind: 'widget', id: type }

export const DocTypeIcon = ({ type, size = 18, fallback }: { type: string; size?: number; fallback?: string }) => (
  <EntityIcon {...refOf(type)} size={size} fallback={fallback} />
)
