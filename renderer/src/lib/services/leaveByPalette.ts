// A dialog that only shows something would hide the place to which the command palette leads.
import { useEffect } from 'react'
import { onVisit } from '../view/viewStore.ts'
import { useCommandPalette } from './commandPalette.ts'

/** Closes the dialog when somebody goes elsewhere from a palette that they opened over it. */
export function useLeaveByPalette(close: () => void): void {
  useEffect(() => {
    const { opening } = useCommandPalette.getState()
    return onVisit(() => {
      if (useCommandPalette.getState().opening !== opening) close()
    })
  }, [close])
}
