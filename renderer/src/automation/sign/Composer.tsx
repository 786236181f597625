import { splitNames } from '../../../../shared/automation/sign.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea, TextField } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { counted } from '../dashboard/figures.ts'
import styles from './Sign.module.css'
import { useSignRequestStore } from './signStore.ts'

/** A new agreement: its words and who signs them. What is begun is there again after the screen was left, also by a crash. */
export function Composer({ keptAs, onDone }: { keptAs: string; onDone: (id: string | null) => void }) {
  const [words, setWords, forget] = useKeptWords(keptAs, { title: '', body: '', names: '' })
  const { title, body, names } = words
  const type = (field: Partial<typeof words>) => setWords((before) => ({ ...before, ...field }))
  const signers = splitNames(names)
  const create = async () => {
    const request = await useSignRequestStore.getState().create(title, body, signers)
    // What was typed stays when it could not be made.
    if (!request) return
    forget()
    onDone(request.id)
  }
  const cancel = async () => {
    const question = { title: 'Discard this agreement?', confirmLabel: 'Discard', danger: true }
    if ((title + body + names).trim() && !(await askToConfirm(question))) return
    forget()
    onDone(null)
  }
  return (
    <section className={styles.composer} aria-label="New agreement">
      <TextField
        label="Title"
        aria-label="Agreement title"
        placeholder="Agreement title"
        autoFocus
        value={title}
        onChange={(text) => type({ title: text })}
      />
      <TextArea
        label="Text"
        rows={10}
        aria-label="Agreement text"
        placeholder="What is being agreed…"
        value={body}
        onChange={(text) => type({ body: text })}
      />
      <TextArea
        label="Signers"
        hint="Everybody signs on this computer, one after the other."
        rows={2}
        aria-label="Signers"
        placeholder="Signers, one per line or comma-separated (in signing order)"
        value={names}
        onChange={(text) => type({ names: text })}
      />
      <footer>
        <Button tone="primary" disabled={!title.trim()} onClick={() => void create()}>
          Create draft
        </Button>
        <Button tone="plain" onClick={() => void cancel()}>
          Cancel
        </Button>
        {signers.length > 0 && <small>{counted(signers.length, 'signer')}</small>}
      </footer>
    </section>
  )
}
