import type { ombrixFiles } from '../../bridge/families/ombrixFiles.ts'
import { takeOpenedFiles } from '../links/openedFiles.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof ombrixFiles> = { takeOpened: takeOpenedFiles }
