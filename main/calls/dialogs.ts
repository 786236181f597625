// Dialogs that calls open.
import { type AppWindow, type FileFilter, platform } from '../platform/contract.ts'

/** Over the focused window, else over the first one. */
export function dialogParent(): AppWindow | null {
  const { windows } = platform()
  return windows.focused() ?? windows.all()[0] ?? null
}

/** In the folder where something was saved last. */
export function askWhereToSave(title: string, name: string, filters: readonly FileFilter[] = []): Promise<string | null> {
  return platform().dialogs.saveAs({ title, startAt: name, filters, over: dialogParent() })
}
