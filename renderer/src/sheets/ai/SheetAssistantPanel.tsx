// The assistant beside a sheet: questions to the workspace, and what this sheet's own data says.
import type { FormEvent } from 'react'
import { useStore } from 'zustand'
import { AiRouteNote } from '../../aiRuntime/index.ts'
import { WorkspaceAskCard } from '../../assistant/index.ts'
import { AiMarkup, AiProgress, isOn, runCommand, useDocumentAround } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import type { SheetContext } from '../editor/context.ts'
import styles from './ai.module.css'
import type { SheetInsights } from './insights.ts'

interface SheetAssistantPanelProps {
  insights: SheetInsights
  commands: SheetContext['commands']
}

export default function SheetAssistantPanel({ insights, commands }: SheetAssistantPanelProps) {
  const { insightsHtml, answerHtml, lastQuestion, insightsEmpty } = useStore(insights.store)
  const { busy, error, askedAt } = useStore(insights.request.store)
  const documentId = useDocumentAround()
  const [question, setQuestion, , spendQuestion] = useKeptWords(`question about ${documentId}`, '')
  const ask = (event: FormEvent) => {
    event.preventDefault()
    spendQuestion()
    void insights.ask(question)
  }
  const button = (id: string, label?: string) => {
    const command = commands.get(id)
    return (
      command && (
        <Button key={id} small icon={command.icon} disabled={!isOn(command)} onClick={() => runCommand(command)}>
          {label ?? command.label}
        </Button>
      )
    )
  }
  return (
    <section className={styles.pane} aria-label="Sheet assistant panel" data-testid="sheet-assistant">
      <WorkspaceAskCard keptAs={documentId} />
      <section>
        <h3>Here are some insights from your data</h3>
        {insightsEmpty ? (
          <p>Add some data and I can surface insights.</p>
        ) : insightsHtml ? (
          <AiMarkup html={insightsHtml} />
        ) : (
          <p>Generate insights to read a short, factual summary of the cells in this sheet.</p>
        )}
        <Button small icon="auto_awesome" disabled={busy} onClick={() => void insights.generateInsights()}>
          {insightsHtml ? 'Refresh' : 'Generate'}
        </Button>
      </section>
      <section>
        <h3>Ask a question about your data</h3>
        <form className={styles.question} onSubmit={ask}>
          <TextField
            aria-label="Question about your data"
            placeholder="What was the highest value in column B?"
            value={question}
            onChange={setQuestion}
          />
          <IconButton type="submit" icon="send" label="Send question" disabled={busy || !question.trim()} />
        </form>
        <AiProgress busy={busy} error={error} working="Reading your data." onStop={insights.request.stop} />
        {answerHtml && (
          <>
            <p>You asked: {lastQuestion}</p>
            <AiMarkup html={answerHtml} />
          </>
        )}
        <AiRouteNote feature="writing" since={askedAt} />
      </section>
      <section>
        <h3>Write into this sheet</h3>
        {['ai-fill', 'ai-formula'].map((id) => button(`sheet-${id}`))}
      </section>
      <section>
        <h3>Import data</h3>
        <p>Bring in a snapshot from an Excel workbook or CSV file. Importing replaces the current workbook and can be undone.</p>
        {button('sheet-import', 'Import CSV or workbook')}
      </section>
    </section>
  )
}
