// The same things have other names on other systems.
import { api } from '../../lib/api/index.ts'

const mac = api.platform === 'darwin'
export const thisComputer = mac ? 'this Mac' : 'this computer'
export const keychain = mac ? 'the macOS Keychain' : 'the system’s keychain'
/** How to start the application anew. */
export const quitAndReopen = mac ? 'Quit OmbrixDesk (⌘Q) and open it again' : 'Quit OmbrixDesk and open it again'
