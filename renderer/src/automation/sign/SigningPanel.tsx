// Where the one whose turn it is signs, by name or by hand.
import { useState } from 'react'
import type { SignatureKind, Signer } from '../../../../shared/automation/sign.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import styles from './Sign.module.css'
import { SignaturePad } from './SignaturePad.tsx'
import { useSignRequestStore } from './signStore.ts'

/** Made anew for each signer. */
export function SigningPanel({ requestId, signer }: { requestId: string; signer: Signer }) {
  const [kind, setKind] = useState<SignatureKind>('typed')
  const [typed, setTyped] = useState(signer.name)
  const [drawn, setDrawn] = useState<string | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  const data = kind === 'typed' ? typed.trim() : drawn
  const { sign, decline } = useSignRequestStore.getState()

  const put = async () => {
    if (!data) return
    setIsBusy(true)
    await sign(requestId, { signerId: signer.id, kind, data })
    setIsBusy(false)
  }
  const refuse = async () => {
    const body = 'This ends the agreement for everybody, with the signatures it has.'
    if (await askToConfirm({ title: `${signer.name} declines to sign?`, body, confirmLabel: 'Decline', danger: true })) {
      await decline(requestId, signer.id, '')
    }
  }
  return (
    <section className={styles.panel} aria-label={`Sign as ${signer.name}`}>
      <header>
        <h3>Sign as {signer.name}</h3>
        <Segmented
          label="How to sign"
          value={kind}
          onChange={(next) => {
            setKind(next)
            // The pad is empty when it comes back.
            setDrawn(null)
          }}
          options={[
            { value: 'typed', label: 'Type' },
            { value: 'drawn', label: 'Draw' },
          ]}
        />
      </header>
      {kind === 'typed' ? (
        <input
          type="text"
          className={styles.hand}
          aria-label="Full name"
          placeholder="Type your full name"
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
      ) : (
        <SignaturePad name={signer.name} onDraw={setDrawn} />
      )}
      <footer>
        {/* Its name tells it from the next signer's: a second press in a hurry is not theirs. */}
        <Button tone="primary" aria-label={`Sign & continue as ${signer.name}`} disabled={!data || isBusy} onClick={() => void put()}>
          Sign & continue
        </Button>
        <Button tone="plain" disabled={isBusy} onClick={() => void refuse()}>
          {signer.name} declines to sign
        </Button>
      </footer>
    </section>
  )
}
