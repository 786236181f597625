// The tables that a step or a report can be about.
import { useCallback, useEffect, useState } from 'react'
import type { Table } from '../../../../shared/records/table.ts'
import { api } from '../../lib/api/index.ts'
import { onOrgSwitch } from '../../lib/stores/organisations.ts'
import { messageOf } from './recordStore.ts'

export function useTables(): { tables: readonly Table[]; error: string | null } {
  const [state, setState] = useState<{ tables: readonly Table[]; error: string | null }>({ tables: [], error: null })
  const load = useCallback(() => {
    api.tables.list().then(
      (tables) => setState({ tables, error: null }),
      (fault) => setState((before) => ({ ...before, error: messageOf(fault) })),
    )
  }, [])
  useEffect(() => {
    load()
    const removers = [api.tables.onChanged(load), onOrgSwitch(load)]
    return () => {
      for (const remove of removers) remove()
    }
  }, [load])
  return state
}
