// Where voice recordings are turned into text.
import { useCallback, useEffect, useState } from 'react'
import type { TranscriptionProvider as Provider } from '../../../../shared/meetings/transcription.ts'
import { api } from '../../lib/api/index.ts'
import { thisComputer } from '../../lib/computerWords.ts'
import type { SettingsBlock } from '../../lib/view/settingsBlock.ts'
import { Group, Note, Tile, Tiles } from '../panel/pieces.tsx'
import { errorText } from './words.ts'

const heldText = `AI is set to run on this device, so recordings transcribe on ${thisComputer} with Local Whisper and no audio is sent to OpenAI. To use Cloud transcription, choose a cloud AI source above.`

const choices: [Provider, string, string][] = [
  ['cloud', 'Cloud', 'OpenAI Whisper · fastest · paid per minute'],
  ['local', 'Local', 'Whisper tiny · offline · free · ~80MB'],
]

function TranscriptionSettings() {
  const [provider, setProvider] = useState<Provider | 'unavailable' | null>(null)
  const [held, setHeld] = useState(false)
  const [busy, setBusy] = useState(false)
  const [message, setMessage] = useState('')

  const readState = useCallback(async () => {
    const state = await api.voiceNote.getProviderState().catch(() => null)
    if (!state) return
    setHeld(state.heldLocal)
    setProvider((now) => (now === 'unavailable' ? now : state.effective))
  }, [])
  useEffect(() => {
    api.voiceNote.getProvider().then(
      (found) => setProvider((now) => now ?? found),
      () => setProvider('unavailable'),
    )
    void readState()
    return api.localAi.onChanged(() => void readState())
  }, [readState])

  async function choose(wanted: Provider) {
    if (busy || wanted === provider) return
    setBusy(true)
    setMessage(wanted === 'local' ? 'Loading local Whisper model (one-time download, ~80MB)…' : '')
    try {
      const reply = await api.voiceNote.setProvider(wanted)
      const { heldLocal: stillHeld, effective } = reply
      setHeld(stillHeld)
      if (!reply.ok) {
        setMessage(`Couldn't switch: ${reply.error}`)
        return
      }
      setProvider(effective)
      const where = { local: `on ${thisComputer}`, cloud: 'with OpenAI' }[effective]
      if (effective !== wanted) setMessage(`Nothing changed: ${stillHeld ? heldText : `recordings still transcribe ${where}.`}`)
      else if (wanted === 'local') setMessage(`Switched to Local Whisper. Future recordings transcribe on ${thisComputer}.`)
      else setMessage('Switched to Cloud Whisper. Future recordings are sent to OpenAI to transcribe.')
    } catch (error) {
      setMessage(`Couldn't switch: ${errorText(error)} Try restarting OmbrixDesk.`)
    } finally {
      setBusy(false)
    }
  }

  const missing = provider === 'unavailable'
  const note = missing
    ? 'How recordings are turned into text could not be read. Open the settings again to try once more.'
    : message || (held ? heldText : '')
  return (
    <Group title="Voice transcription" testId="transcription">
      {!missing && (
        <Tiles label="Voice transcription">
          {choices.map(([id, title, text]) => (
            <Tile
              key={id}
              {...{ title, text }}
              chosen={provider === id}
              disabled={busy || !provider || (id === 'cloud' && held)}
              testId={`transcription-${id}`}
              onChoose={() => void choose(id)}
            />
          ))}
        </Tiles>
      )}
      {note && <Note>{note}</Note>}
    </Group>
  )
}

export const block: SettingsBlock = { section: 'ai', order: 50, component: TranscriptionSettings }
