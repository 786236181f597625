// Whether the local API is switched on, and on which port.
import { type ApiConfig, DEFAULT_API_PORT, isValidApiPort } from '../../shared/localApi/access.ts'
import { sql } from '../db/statements.ts'

function readConfigRow(): { enabled: number; port: number } {
  const row = sql<[], { enabled: number; port: number }>('SELECT enabled, port FROM zv_api_config WHERE id = 1').get()
  if (row) return row
  sql('INSERT OR IGNORE INTO zv_api_config (id, enabled, port) VALUES (1, 0, ?)').run(DEFAULT_API_PORT)
  return { enabled: 0, port: DEFAULT_API_PORT }
}

export function getApiConfig(): ApiConfig {
  const { enabled, port } = readConfigRow()
  return { enabled: enabled === 1, port }
}

/** A port that cannot be one is left out. */
export function setApiConfig({ enabled, port }: Partial<ApiConfig>): ApiConfig {
  readConfigRow()
  if (enabled !== undefined) sql('UPDATE zv_api_config SET enabled = ? WHERE id = 1').run(Number(enabled))
  if (isValidApiPort(port)) sql('UPDATE zv_api_config SET port = ? WHERE id = 1').run(port)
  return getApiConfig()
}
