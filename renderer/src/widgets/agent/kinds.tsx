// A helper that works on the desk.
import { parseWireConfig } from '../../lib/agentContent.ts'
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { GlyphContent } from '../../lib/widgetPreview/RestContent.tsx'
import styles from './agent.module.css'

const AgentPreview: WidgetKindBody['preview'] = ({ widget }) => {
  const { instruction, lastOutput } = parseWireConfig(widget.content)
  if (!instruction.trim()) return <GlyphContent widget={widget} />
  return (
    <div className={styles.agent}>
      <p className={styles.instruction}>{instruction}</p>
      {lastOutput && <p className={styles.output}>{lastOutput}</p>}
    </div>
  )
}

export const kinds: WidgetKindBody[] = [{ kind: 'agent', load: () => import('./AgentWidget.tsx'), preview: AgentPreview }]
