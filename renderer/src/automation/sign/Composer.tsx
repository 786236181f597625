import { useState } from 'react'
import { splitNames } from '../../../../shared/automation/sign.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { counted } from '../dashboard/figures.ts'
import styles from './Sign.module.css'
import { useSignRequestStore } from './signStore.ts'

/** A new agreement: its words and who signs them. */
export function Composer({ onDone }: { onDone: (id: string | null) => void }) {
  const [title, setTitle] = useState('')
  const [body, setBody] = useState('')
  const [names, setNames] = useState('')
  const signers = splitNames(names)
  const create = async () => {
    const request = await useSignRequestStore.getState().create(title, body, signers)
    // What was typed stays when it could not be made.
    if (request) onDone(request.id)
  }
  return (
    <section className={styles.composer} aria-label="New agreement">
      <input
        type="text"
        className="zv-field"
        aria-label="Agreement title"
        placeholder="Agreement title"
        // biome-ignore lint/a11y/noAutofocus: it was asked for just now
        autoFocus
        value={title}
        onChange={(event) => setTitle(event.target.value)}
      />
      <textarea
        className="zv-field"
        rows={5}
        aria-label="Agreement text"
        placeholder="What is being agreed…"
        value={body}
        onChange={(event) => setBody(event.target.value)}
      />
      <textarea
        className="zv-field"
        rows={2}
        aria-label="Signers"
        placeholder="Signers, one per line or comma-separated (in signing order)"
        value={names}
        onChange={(event) => setNames(event.target.value)}
      />
      <footer>
        <Button tone="primary" disabled={!title.trim()} onClick={() => void create()}>
          Create draft
        </Button>
        <Button tone="plain" onClick={() => onDone(null)}>
          Cancel
        </Button>
        {signers.length > 0 && <small>{counted(signers.length, 'signer')}</small>}
      </footer>
    </section>
  )
}
