import { api } from '../api/index.ts'
import { routePastedFiles } from '../services/pastedFiles.ts'

/** Files copied in the system's file manager go to whatever has the focus. */
export const receivePastedFiles = () => api.pastedFiles.onPaste((pasted) => void routePastedFiles(pasted))
