import type { map } from '../../bridge/families/map.ts'
import { exportMap } from '../diagram/export.ts'
import { importVsdx } from '../diagram/vsdx.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof map> = { export: exportMap, import: importVsdx }
