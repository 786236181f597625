// Art from a description, shown before anything in the drawing changes.
import { useEffect, useMemo, useState } from 'react'
import { activeArtboard } from '../../../../shared/draw/ops/artboards.ts'
import { findDrawObject } from '../../../../shared/draw/ops/tree.ts'
import { selectionAsScene } from '../../../../shared/draw/scene/sceneObjects.ts'
import type { DrawScene, SceneProblem } from '../../../../shared/draw/scene/types.ts'
import { AiRouteNote, useLocalAiStatusStore } from '../../aiRuntime/index.ts'
import { AiProgress, useAiRequest, useDocumentAround } from '../../editorKit/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { TextArea } from '../../lib/kit/Field.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import type { DrawEditor } from '../core/editor.ts'
import type { DrawPanel } from '../core/registry.ts'
import { useDraw } from '../shell/controls.tsx'
import { applyBlocker, previewSceneSvg } from './apply.ts'
import styles from './art.module.css'

type Mode = 'art' | 'paint'
type Result =
  | { mode: 'paint'; dataUrl: string; name: string }
  | { mode: 'art'; scene: DrawScene; name: string; problems: readonly SceneProblem[]; replaceIds?: readonly string[] }

const MOST_COLOURS = 12
const MOST_TOLD = 8

async function generate(editor: DrawEditor, mode: Mode, prompt: string): Promise<Result> {
  const doc = editor.doc()
  const board = activeArtboard(doc)
  const [width, height] = [Math.round(board.w), Math.round(board.h)]
  if (mode === 'paint') {
    const answer = await api.design.generateImage({ prompt, width, height })
    if (answer.ok && answer.dataUrl) return { mode, dataUrl: answer.dataUrl, name: prompt.slice(0, 60) }
    throw new Error((!answer.ok && answer.error) || 'The image could not be generated.')
  }
  const chosen = selectionAsScene(doc, editor.get().selection, board)
  const palette = doc.swatches.slice(0, MOST_COLOURS).map(({ color }) => color)
  const answer = await api.draw.generate({ prompt, width, height, palette, ...(chosen && { selection: chosen.scene }) })
  if (!answer.ok) throw new Error(answer.error || 'The art could not be generated.')
  const { problems, scene } = answer
  return { mode, scene, name: scene.name, problems, ...(chosen && { replaceIds: chosen.replaceIds }) }
}

function placeholderFor(mode: Mode, hasSelection: boolean): string {
  if (mode === 'paint') return 'e.g. a watercolour wash of a coastline at dusk'
  return hasSelection
    ? 'e.g. make these icons rounder, and recolour them to the brand palette'
    : 'e.g. a flat-style delivery van badge, side view, two colours'
}

function Preview({ editor, result, onDone }: { editor: DrawEditor; result: Result; onDone: () => void }) {
  const blocker = useDraw(editor, () => applyBlocker(editor))
  const source = useMemo(() => {
    if (result.mode === 'paint') return result.dataUrl
    const svg = previewSceneSvg(editor.doc(), result.scene)
    return svg && `data:image/svg+xml;charset=utf-8,${encodeURIComponent(svg)}`
  }, [editor, result])
  const problems = result.mode === 'art' ? result.problems : []
  const replaceIds = result.mode === 'art' ? result.replaceIds : undefined
  const apply = () => {
    if (result.mode === 'paint') editor.run('ai.applyPaint', { dataUrl: result.dataUrl, name: result.name })
    else editor.run('ai.applyScene', { scene: result.scene, ...(replaceIds && { replaceIds }) })
    onDone()
  }
  return (
    <section className={styles.result} aria-label="Preview">
      <p>Preview — nothing has changed in your drawing yet.</p>
      <div className={styles.picture}>{source ? <img src={source} alt={result.name} /> : 'Nothing drawable in that result.'}</div>
      {problems.length > 0 && (
        <details>
          <summary>
            {problems.length === 1 ? '1 part of the reply could not be drawn' : `${problems.length} parts of the reply could not be drawn`}
          </summary>
          <ul>
            {problems.slice(0, MOST_TOLD).map(({ at, why }) => (
              <li key={`${at} ${why}`}>{at ? `${at}: ${why}` : why}</li>
            ))}
          </ul>
        </details>
      )}
      {blocker !== undefined && <p className={styles.warning}>{blocker}</p>}
      <div className={styles.buttons}>
        <Button tone="primary" disabled={blocker !== undefined} onClick={apply}>
          {replaceIds ? 'Replace selection' : 'Add to drawing'}
        </Button>
        <Button onClick={onDone}>Discard</Button>
      </div>
    </section>
  )
}

function ArtPanel({ editor }: { editor: DrawEditor }) {
  const [prompt, setPrompt, , spendPrompt] = useKeptWords(`drawing for ${useDocumentAround()}`, '')
  const [mode, setMode] = useState<Mode>('art')
  const { busy, error, askedAt, run: request, stop } = useAiRequest()
  const [result, setResult] = useState<Result | null>(null)
  const [hasKey, setHasKey] = useState<boolean | null>(null)
  // After a step back some may be gone.
  const chosen = useDraw(editor, ({ doc, selection }) => selection.filter((id) => findDrawObject(doc, id)).length)
  const isOnDevice = useLocalAiStatusStore(
    ({ status }) =>
      status?.effectiveRoutes.office === 'local' && status.tiers.some(({ id, installed }) => id === status.activeTier && installed),
  )
  useEffect(() => {
    let isOpen = true
    api.settings.hintOpenAI().then(
      (hint) => isOpen && setHasKey(hint.hasKey),
      () => isOpen && setHasKey(false),
    )
    return () => {
      isOpen = false
    }
  }, [])

  const run = async () => {
    const wanted = prompt.trim()
    if (!wanted || busy) return
    setResult(null)
    const made = await request(() => generate(editor, mode, wanted))
    if (!made) return
    spendPrompt()
    setResult(made)
  }
  return (
    <div className={styles.panel} data-testid="draw-art">
      <p>Describe what to draw. Vector art comes back as real paths you can edit; a paint design comes back as pixels on a paint layer.</p>
      <Segmented<Mode>
        label="What to generate"
        value={mode}
        onChange={setMode}
        options={[
          { value: 'art', label: 'Vector art' },
          hasKey === false
            ? { value: 'paint', label: 'Paint design', disabled: true }
            : { value: 'paint', label: 'Paint design', tip: 'A painted design on a paint layer' },
        ]}
      />
      {hasKey === false && <small>Paint designs need your own OpenAI key{isOnDevice ? '; vector art works on this device.' : '.'}</small>}
      <TextArea
        rows={4}
        aria-label="What to draw"
        placeholder={placeholderFor(mode, chosen > 0)}
        value={prompt}
        onChange={setPrompt}
        onKeyDown={(event) => {
          event.stopPropagation()
          if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
          event.preventDefault()
          void run()
        }}
      />
      {mode === 'art' && chosen > 0 && (
        <small>
          {chosen} {chosen === 1 ? 'object' : 'objects'} selected — this will rewrite them.
        </small>
      )}
      <AiProgress busy={busy} error={error} onStop={stop} />
      {result && <Preview editor={editor} result={result} onDone={() => setResult(null)} />}
      <Button
        tone={result ? 'normal' : 'primary'}
        icon={busy ? 'progress_activity' : 'auto_awesome'}
        disabled={busy || !prompt.trim()}
        onClick={() => void run()}
      >
        {busy ? 'Generating…' : 'Generate'}
      </Button>
      <AiRouteNote feature={mode === 'paint' ? 'media' : 'office'} since={askedAt} />
    </div>
  )
}

export default { id: 'art', title: 'OmbrixAssist', icon: 'auto_awesome', order: 90, sidePane: true, Body: ArtPanel } satisfies DrawPanel
