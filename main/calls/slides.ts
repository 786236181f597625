import type { slides } from '../../bridge/families/slides.ts'
import { exportSlides, importPptx } from '../export/slides/files.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof slides> = { export: exportSlides, import: importPptx }
