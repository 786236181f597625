import type { tapboard } from '../../bridge/families/tapboard.ts'
import { loadUniversalDeck, saveUniversalDeck } from '../localApps/deckFile.ts'
import type { Handlers } from './handlers.ts'

export const handlers: Handlers<typeof tapboard> = { loadUniversal: loadUniversalDeck, saveUniversal: saveUniversalDeck }
