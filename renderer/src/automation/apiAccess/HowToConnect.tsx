// The lines to paste: a first call, and how an AI tool is connected.
import { TOKEN_PREFIX } from '../../../../shared/localApi/access.ts'
import { Card } from '../../lib/kit/Card.tsx'
import styles from './ApiAccess.module.css'
import { CopyButton } from './CopyButton.tsx'

const HEADER = `Authorization: Bearer ${TOKEN_PREFIX}...`

function Line({ text }: { text: string }) {
  return (
    <div className={styles.line}>
      <code>{text}</code>
      <CopyButton small text={text} what="Command" />
    </div>
  )
}

export function HowToConnect({ address }: { address: string }) {
  return (
    <section>
      <h2 className={styles.head}>Connect</h2>
      <Card className={styles.connect}>
        <p>
          Authenticate with a header: <code>Authorization: Bearer your-token</code>. Example:
        </p>
        <Line text={`curl -H "${HEADER}" ${address}/api/tasks`} />
        <p>
          AI tools can work in your workspace over MCP: search and read desks, tasks in Focus, documents, tables, knowledge, the calendar
          and meeting transcripts with any token; a write token also lets them add work items, desks, knowledge, documents, table rows and
          time blocks, and run flows that stay inside your workspace. Nothing deletes, and nothing sends or calls out — a flow that emails
          or hits an external URL is refused over MCP. Claude Code connects directly:
        </p>
        <Line text={`claude mcp add --transport http ombrix ${address}/mcp --header "${HEADER}"`} />
        <p>Your own flows and wires react to what a tool writes, as if you had written it.</p>
        <p>Claude Desktop only starts programs. It needs a bridge extension with the same URL and token, such as this one:</p>
        <Line text={`npx -y mcp-remote ${address}/mcp --header "${HEADER}"`} />
      </Card>
    </section>
  )
}
