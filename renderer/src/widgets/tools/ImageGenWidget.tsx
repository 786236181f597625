// A picture made from a description, kept among the files.
import { useEffect, useRef, useState } from 'react'
import { isObject, parseJson } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { pageAddress } from '../../lib/link/pageAddress.ts'
import { putOnDesk } from '../../lib/services/putOnDesk.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { isUndoAround } from '../../lib/undo/untouched.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import { fileAddressOf } from '../../lib/widgetFrame/fileAddress.ts'
import { usePresentation } from '../../lib/widgetFrame/surroundings.ts'
import { WidgetBodyFrame } from '../../lib/widgetFrame/WidgetBodyFrame.tsx'
import { recordContentStep } from '../kit/contentStep.ts'
import styles from './tools.module.css'

const PRESETS = {
  Square: { width: 1024, height: 1024 },
  Wide: { width: 1536, height: 1024 },
  Tall: { width: 1024, height: 1536 },
} as const
type Preset = keyof typeof PRESETS
const NAMES = (Object.keys(PRESETS) as Preset[]).map((value) => ({ value, label: value }))

export function readImageGen(content: string): { prompt: string; fileId: string } {
  const stored = parseJson(content)
  const { prompt, fileId } = isObject(stored) ? stored : {}
  return { prompt: typeof prompt === 'string' ? prompt : '', fileId: typeof fileId === 'string' ? fileId : '' }
}

export default function ImageGenWidget({ widget, inline }: WidgetBodyProps) {
  const { editable } = usePresentation()
  const made = readImageGen(widget.content)
  // The content changes only with a picture, and a long description is work.
  const [prompt, setPrompt] = useKeptWords(`image ${widget.id}`, made.prompt)
  const [preset, setPreset] = useState<Preset>('Square')
  const [busy, setBusy] = useState(false)
  const [fault, setFault] = useState<{ error: string; needsKey?: boolean } | null>(null)
  // One that comes from elsewhere, as from a set-up with AI, takes the place of what stands here.
  const known = useRef(made.prompt)
  useEffect(() => {
    if (made.prompt === known.current) return
    known.current = made.prompt
    setPrompt(made.prompt)
  }, [made.prompt, setPrompt])
  const words = prompt.trim()

  async function generate() {
    if (!words || busy) return
    setBusy(true)
    setFault(null)
    try {
      const answer = await api.design.generateToFile({ prompt: words, ...PRESETS[preset] })
      if (answer.ok) {
        known.current = words
        // Undo brings back the picture, not the description: somebody may be writing the next.
        const [before, after] = [made.fileId, answer.fileId].map((fileId) => JSON.stringify({ prompt: words, fileId })) as [string, string]
        await useWidgetStore.getState().update(widget.id, { content: after }, { record: false })
        recordContentStep({ widgetId: widget.id, label: 'Make a picture', before, after })
      } else setFault({ ...answer, error: answer.error || 'Could not generate that image.' })
    } catch (error) {
      setFault({ error: error instanceof Error ? error.message : 'Could not generate that image.' })
    } finally {
      setBusy(false)
    }
  }
  const addToDesk = () =>
    void putOnDesk(widget.taskId, { kind: 'file', title: made.prompt.slice(0, 60) || 'Generated image', content: made.fileId })
  const address = made.fileId && pageAddress(fileAddressOf(made.fileId))
  return (
    <WidgetBodyFrame widget={widget} label="Generate an image" icon="auto_awesome" inline={inline} flush>
      <div className={styles.maker}>
        <div className={styles.made} data-busy={busy || undefined}>
          {address ? (
            <img src={address} alt={made.prompt || 'Generated image'} draggable={false} />
          ) : (
            <p>
              <SymbolIcon name="auto_awesome" size={20} />
              {inline ? 'Image generator' : busy ? 'Generating…' : 'Describe an image and it will appear here.'}
            </p>
          )}
          {busy && address && <span>Generating…</span>}
        </div>
        {editable && !inline && (
          <div className={styles.ask}>
            {fault && (
              <p className={styles.wrong} role="alert">
                {fault.error}
                {fault.needsKey && !fault.error.includes('Settings') && ' Settings → AI · API keys.'}
              </p>
            )}
            <textarea
              className="zv-field"
              rows={2}
              aria-label="What the image shows"
              placeholder="A calm desk workspace at golden hour, soft focus…"
              value={prompt}
              onChange={(event) => setPrompt(event.target.value)}
              onKeyDown={(event) => {
                if (isUndoAround(event.nativeEvent)) return
                // The desk leads out of the field.
                if (event.key !== 'Escape') event.stopPropagation()
                if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return
                event.preventDefault()
                void generate()
              }}
            />
            <div className={styles.line}>
              <Segmented label="Size" options={NAMES} value={preset} onChange={setPreset} />
              {made.fileId && (
                <Button small title="Add this image to the desk as its own work widget" onClick={addToDesk}>
                  Add to desk
                </Button>
              )}
              <Button small tone="primary" disabled={busy || !words} onClick={() => void generate()}>
                {busy ? 'Generating…' : made.fileId ? 'Regenerate' : 'Generate'}
              </Button>
            </div>
          </div>
        )}
      </div>
    </WidgetBodyFrame>
  )
}
