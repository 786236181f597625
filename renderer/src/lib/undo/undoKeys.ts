// The keys of Undo and Redo, the same wherever there is a history: Ctrl+Z, and Ctrl+Shift+Z or Ctrl+Y.
import { api } from '../api/index.ts'

type KeyPress = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

export function undoKeyIntent({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyPress): 'undo' | 'redo' | null {
  if (altKey || !(api.platform === 'darwin' ? metaKey : ctrlKey)) return null
  if (key.toLowerCase() === 'z') return shiftKey ? 'redo' : 'undo'
  return key === 'y' ? 'redo' : null
}
