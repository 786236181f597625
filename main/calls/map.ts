import type { map } from '../../bridge/families/map.ts'
import { exportMap } from '../diagrams/export.ts'
import { importVsdx } from '../diagrams/vsdx.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof map> = { export: exportMap, import: importVsdx }
