import { useState } from 'react'
import { STARTER_TEMPLATES } from '../lib/deskTemplates/starters.ts'
import { Button } from '../lib/kit/Button.tsx'
import { Dialog } from '../lib/kit/Dialog.tsx'
import { TextField } from '../lib/kit/Field.tsx'
import styles from './onboarding.module.css'
import { createStarterWorkspace, type KeyState, saveAndTestAnthropicKey, useWelcome } from './welcome.ts'

function hintOf(key: KeyState): string {
  if (key.phase === 'saving') return 'Saving…'
  if (key.phase === 'testing') return 'Trying it…'
  return key.phase === 'ok' ? `It works: ${key.model} has answered.` : 'It stays on this computer. You can add it later in the settings.'
}

export default function WelcomeDialog() {
  const { isBusy, error, key } = useWelcome()
  const [typed, setTyped] = useState('')
  const close = () => useWelcome.setState({ isOpen: false, error: '', key: { phase: 'idle' } })
  const isAtWork = key.phase === 'saving' || key.phase === 'testing'
  return (
    <Dialog title="Set up a workspace" width={520} onClose={close} actions={<Button onClick={close}>Start blank</Button>}>
      <p>Choose what comes closest. You get a room with one desk, ready to write on.</p>
      <div className={styles.templates}>
        {STARTER_TEMPLATES.map(({ id, name, description }) => (
          <button key={id} type="button" disabled={isBusy} onClick={() => createStarterWorkspace(id)}>
            <b>{name}</b>
            <span>{description}</span>
          </button>
        ))}
      </div>
      {error && (
        <p role="alert" className={styles.bad}>
          {error}
        </p>
      )}
      <form
        className={styles.key}
        onSubmit={(event) => {
          event.preventDefault()
          void saveAndTestAnthropicKey(typed)
        }}
      >
        <TextField
          label="Anthropic key for the assistant"
          type="password"
          autoComplete="off"
          value={typed}
          onChange={setTyped}
          hint={hintOf(key)}
          error={key.phase === 'failed' ? key.error : undefined}
        />
        <Button type="submit" disabled={!typed.trim() || isAtWork}>
          Save and try it
        </Button>
      </form>
    </Dialog>
  )
}
