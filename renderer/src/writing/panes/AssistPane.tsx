// The assistant beside a document: questions to the workspace or to this text alone, and what it can do with the words.
import { useState } from 'react'
import { WorkspaceAskCard } from '../../assistant/index.ts'
import { useDocumentAround } from '../../editorKit/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { useOpenTextStore } from '../../lib/services/openText.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { draftText, rewriteText, summariseText, translateText } from '../askAssistant.ts'
import { useDocSession } from '../session.ts'
import { textOf } from '../words.ts'
import styles from './panes.module.css'

const ACTIONS = [
  { label: 'Improve writing', instruction: 'Improve the clarity and flow without changing the meaning or adding new information.' },
  { label: 'Make shorter', instruction: 'Make this text shorter and keep its key points, its voice and its language.' },
  { label: 'Fix grammar', instruction: 'Fix the spelling, grammar and punctuation. Change nothing else.' },
] as const

export default function AssistPane() {
  const { editor, readOnly } = useDocSession()
  const insert = useOpenTextStore((state) => state.open?.insert)
  const documentId = useDocumentAround()
  const name = useAccountStore(({ account }) => account?.name?.trim())
  const [language, setLanguage] = useState<string | null>(null)
  const translate = () => {
    const wanted = language?.trim()
    if (wanted) translateText(editor, wanted)
  }
  return (
    <div className={styles.assist} data-testid="doc-assist">
      <WorkspaceAskCard keptAs={documentId} documentText={() => textOf(editor.state.doc)} onInsert={insert} />
      <h3>This document</h3>
      <p>{name ? `Hi ${name}, how can I help with this document?` : 'How can I help with this document?'}</p>
      <div className={styles.actions}>
        <Button small onClick={() => summariseText(editor)}>
          Summarize this document
        </Button>
        {!readOnly &&
          ACTIONS.map((action) => (
            <Button key={action.label} small onClick={() => rewriteText(editor, action)}>
              {action.label}
            </Button>
          ))}
        {!readOnly && (
          <>
            <Button small aria-expanded={language !== null} onClick={() => setLanguage(language === null ? '' : null)}>
              Translate
            </Button>
            <Button small onClick={() => (editor.state.selection.empty ? draftText(editor) : rewriteText(editor))}>
              More
            </Button>
          </>
        )}
      </div>
      {language !== null && (
        <form
          className={styles.language}
          onSubmit={(event) => {
            event.preventDefault()
            translate()
          }}
        >
          <TextField aria-label="Language" placeholder="Language, e.g. Spanish" value={language} onChange={setLanguage} />
          <Button small type="submit" disabled={!language.trim()}>
            Translate
          </Button>
        </form>
      )}
    </div>
  )
}
