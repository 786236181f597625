// The keys of Undo and Redo, the same wherever there is a history: Ctrl+Z, and Ctrl+Shift+Z or Ctrl+Y.
import { api } from '../api/index.ts'

export function undoKeyIntent({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): 'undo' | 'redo' | null {
  if (altKey || !(api.platform === 'darwin' ? metaKey : ctrlKey)) return null
  if (key.toLowerCase() === 'z') return shiftKey ? 'redo' : 'undo'
  return key === 'y' ? 'redo' : null
}
