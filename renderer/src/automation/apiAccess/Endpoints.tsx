// What the plain part of the API offers.
import { Card } from '../../lib/kit/Card.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { Table } from '../../lib/kit/Table.tsx'
import styles from './ApiAccess.module.css'

const ENDPOINTS = [
  ['GET', '/api/health', 'Whether the server runs', null],
  ['GET', '/api/tasks', 'Every desk and task, with its status', 'read'],
  ['POST', '/api/tasks', 'Create a desk', 'write'],
  ['GET', '/api/tables', 'Every table, with its columns', 'read'],
  ['GET', '/api/tables/<id>/rows', 'The rows of a table, in pages with ?limit=100&offset=0', 'read'],
  ['POST', '/api/tables/<id>/rows', 'Add a row, with its cells under the names of their columns', 'write'],
  ['GET', '/api/knowledge', 'Knowledge entries', 'read'],
  ['POST', '/api/knowledge', 'Add a knowledge entry', 'write'],
  ['POST', '/webhooks/<flow id>', 'Run a flow that waits for a webhook', 'write'],
  ['POST', '/mcp', 'For AI tools, over MCP', 'read'],
] as const

export function Endpoints() {
  return (
    <section>
      <h2 className={styles.head}>Endpoints</h2>
      <Card className={styles.endpoints}>
        <Table>
          <tbody>
            {ENDPOINTS.map(([method, path, summary, scope]) => (
              <tr key={method + path}>
                <td>
                  <b className={method === 'GET' ? styles.get : styles.post}>{method}</b>
                </td>
                <td>
                  <code>{path}</code>
                </td>
                <td>{summary}</td>
                <td>
                  <Chip tone={scope === 'write' ? 'warn' : undefined}>{scope ?? 'no token'}</Chip>
                </td>
              </tr>
            ))}
          </tbody>
        </Table>
      </Card>
    </section>
  )
}
