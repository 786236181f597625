// The model that runs on this computer: which one, whether it is here, and what it may do.
import { useEffect, useState } from 'react'
import { useLocalEngineStore } from '../../aiRuntime/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Radio } from '../../lib/kit/Check.tsx'
import { gigabytes } from '../panel/format.ts'
import { Note, ToggleRow } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import { Coverage } from './Coverage.tsx'
import { type OnDeviceProps, TierCard } from './TierCard.tsx'
import { errorText } from './words.ts'

export function OnDeviceModel({ status, busy, guard }: OnDeviceProps) {
  const { tiers, provider, hardware, embeddings } = status
  const active = tiers.find(({ id }) => id === status.activeTier)
  const missing = active?.offered && !active.installed
  const bytes = (active?.sizeBytes ?? 0) + (embeddings.installed ? 0 : embeddings.sizeBytes)
  return (
    <>
      <Note>
        An AI model that runs on this computer. It works offline and costs nothing per use. It is smaller than cloud AI: good at answering
        from your desks and documents, writing, summaries and tidying; weaker at building whole desks and at agents. Each feature below
        shows how it did in our tests.
      </Note>
      {provider !== 'local' && missing && (
        <Note>
          The on-device model is not on this computer yet. Download it below (a one-time {gigabytes(bytes)}) to run AI here. Until then your
          AI keeps using the source chosen above; nothing changes until the download has finished and been checked.
        </Note>
      )}
      {hardware === 'cpu' && (
        <Note tone="warn">
          This Mac has an Intel processor, so the on-device model runs on the CPU without graphics acceleration, which is much slower than
          on Apple silicon. Use Try it below to see how long an answer takes on this Mac before relying on it.
        </Note>
      )}
      {!tiers.length && <Note>No on-device model is available in this version.</Note>}
      {tiers.map((tier) => (
        <TierCard key={tier.id} {...{ tier, status, busy, guard }} />
      ))}
      {active?.installed && <TryIt />}
      <LearnFromDocuments />
      <Policy {...{ status, busy, guard }} />
      <Coverage embeddings={embeddings} />
      <details className={styles.fold}>
        <summary>Advanced: Ollama</summary>
        <p className={styles.small}>
          If no on-device model is downloaded, document descriptions and search by meaning use an Ollama server running on this computer
          (localhost:11434, or ZV_OLLAMA_URL), if there is one. The on-device model above is used first whenever it is downloaded.
        </p>
      </details>
    </>
  )
}

const seconds = (milliseconds: number | null) => ((milliseconds ?? 0) / 1000).toFixed(1)

function TryIt() {
  const engine = useLocalEngineStore((state) => state.engine)
  const [line, setLine] = useState('')
  const [running, setRunning] = useState(false)
  useEffect(() => {
    // Later states come by themselves.
    if (!useLocalEngineStore.getState().engine)
      api.localAi.getEngine().then(
        (now) => useLocalEngineStore.setState({ engine: now }),
        () => {},
      )
  }, [])
  async function tryIt() {
    setRunning(true)
    setLine('Running on this device…')
    try {
      const answer = await api.localAi.tryIt()
      setLine(
        answer.ok
          ? `“${answer.text}” — ${seconds(answer.ms)} s, first words after ${seconds(answer.ttftMs)} s (includes loading the model the first time).`
          : answer.error || 'The on-device model did not answer.',
      )
    } catch (error) {
      setLine(errorText(error, 'The on-device model did not answer.'))
    } finally {
      setRunning(false)
    }
  }
  const last = engine?.lastLoadMs ? ` (last start took ${seconds(engine.lastLoadMs)} s)` : ''
  const state = {
    loading: 'Starting local AI… this happens once per session.',
    ready: `Loaded and ready${last}.`,
    other: `Not loaded right now: it starts in the background after launch, or when first used, and unloads after 10 minutes unused${last}.`,
  }
  return (
    <>
      <div>
        <Button disabled={running} onClick={() => void tryIt()}>
          Try it
        </Button>
      </div>
      {line && <Note>{line}</Note>}
      {engine?.state === 'error' && engine.error ? (
        <Note tone="bad">{engine.error}</Note>
      ) : (
        <p className={styles.small}>{engine?.state === 'loading' || engine?.state === 'ready' ? state[engine.state] : state.other}</p>
      )}
    </>
  )
}

function LearnFromDocuments() {
  const [learns, setLearns] = useState<boolean | null>(null)
  useEffect(() => {
    api.privacy.getPrefs().then(
      (prefs) => setLearns(prefs.learnFromDocuments),
      () => {},
    )
  }, [])
  const change = (learnFromDocuments: boolean) => {
    setLearns(learnFromDocuments)
    api.privacy.setPrefs({ learnFromDocuments }).then(
      (prefs) => setLearns(prefs.learnFromDocuments),
      () => setLearns(!learnFromDocuments),
    )
  }
  return (
    <ToggleRow
      label="Learn from my documents automatically"
      description="While OmbrixDesk is open, the on-device model reads documents it has not read yet and adds what is worth remembering to Memory. It runs on this computer only, and nothing is sent anywhere. Off, it learns only when you press Learn from my documents in Memory."
      checked={learns === true}
      disabled={learns === null}
      onChange={change}
    />
  )
}

const policies = [
  ['measured', 'Ask before using cloud', 'Features that measured well run here; the rest ask before sending that request to cloud AI.'],
  [
    'local-first',
    'Run everything this device can',
    'Weaker features run here with a label; if an answer comes back unusable, you are asked whether to try cloud AI for it.',
  ],
] as const

const Policy = ({ status, busy, guard }: OnDeviceProps) => (
  <fieldset className={styles.folded}>
    <legend>When a feature scored lower on this device</legend>
    {policies.map(([value, title, text]) => (
      <Radio
        key={value}
        name="local-ai-policy"
        label={`${title} — ${text}`}
        checked={status.policy === value}
        disabled={busy}
        onChange={() => void guard(() => api.localAi.setPolicy(value))}
      />
    ))}
    <p className={styles.small}>Either way, nothing goes to cloud AI unless you say yes.</p>
  </fieldset>
)
