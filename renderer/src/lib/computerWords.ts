// The same things have other names on other systems.
import { shortcutLabel } from '../../../shared/commands.ts'
import { api } from './api/index.ts'

const mac = api.platform === 'darwin'
export const thisComputer = mac ? 'this Mac' : 'this computer'
export const keychain = mac ? 'the macOS Keychain' : 'the system’s keychain'
/** How to start the application anew. */
export const quitAndReopen = mac ? 'Quit OmbrixDesk (⌘Q) and open it again' : 'Quit OmbrixDesk and open it again'
/** "(⌘Q)" with a space before it; elsewhere no such key quits. */
export const quitKeys = mac ? ' (⌘Q)' : ''
export const undoKeys = shortcutLabel(['mod', 'z'], api.platform)
export const pasteKeys = shortcutLabel(['mod', 'v'], api.platform)
