// Whether the bytes of a file are here yet: those of shared desks and of one's other devices follow their rows.
import { useEffect, useState } from 'react'
import type { Arrival } from '../../../../bridge/families/files.ts'
import { useStoredFileStore } from '../../files/index.ts'
import { api } from '../../lib/api/index.ts'

/** Null until it is known. */
export function useArrival(fileId: string): Arrival | null {
  const [arrival, setArrival] = useState<Arrival | null>(null)
  useEffect(() => {
    let isHere = true
    const ask = async () => {
      const [now] = await Promise.all([api.files.arrival(fileId).catch(() => null), useStoredFileStore.getState().ensureLoaded(fileId)])
      if (isHere) setArrival(now)
    }
    const report = (error: unknown) => console.error('[file-widget] a file could not be looked up', error)
    ask().catch(report)
    // Another program may have saved into it, here or on another computer.
    const renew = async () => {
      const file = await api.files.get(fileId)
      useStoredFileStore.setState(({ files }) => ({ files: { ...files, [fileId]: file } }))
      await ask()
    }
    const stop = api.files.onArrived((id) => id === fileId && void renew().catch(report))
    return () => {
      isHere = false
      stop()
    }
  }, [fileId])
  return arrival
}
