// Vector art from a description: the model answers with a scene of simple shapes, which the studio shows before anything is changed.
import type { DrawSceneAnswer, DrawSceneRequest } from '../../../bridge/families/draw.ts'
import { isNumber } from '../../../shared/draw/doc/values.ts'
import { firstJsonObject, refusalReason, validateScene } from '../../../shared/draw/scene/readScene.ts'
import { SCENE_LIMITS } from '../../../shared/draw/scene/types.ts'
import { getClient, replyText, resolveModel } from '../runtime/index.ts'
import { messageOf } from './askModel.ts'

const EXAMPLE = `{
  "name": "a short name for the drawing",
  "items": [
    {"shape": {"kind": "rect", "x": 0, "y": 0, "w": 100, "h": 50, "radius": 8}, "fill": "#2563eb", "name": "body"},
    {"shape": {"kind": "ellipse", "cx": 50, "cy": 25, "rx": 20, "ry": 20}, "fill": "#ffffff"},
    {"shape": {"kind": "polygon", "cx": 50, "cy": 25, "r": 20, "sides": 6}, "fill": "#f59e0b"},
    {"shape": {"kind": "star", "cx": 50, "cy": 25, "r": 20, "points": 5, "innerRatio": 0.5}, "fill": "#f59e0b"},
    {"shape": {"kind": "line", "x1": 0, "y1": 0, "x2": 100, "y2": 0}, "stroke": {"color": "#111827", "width": 2}},
    {"shape": {"kind": "path", "d": "M0 0 L10 0 L5 9 Z"}, "fill": "#10b981"},
    {"name": "a group", "children": [{"shape": {"kind": "rect", "x": 0, "y": 0, "w": 10, "h": 10}, "fill": "#111827"}]}
  ]
}`
const MOST_COLOURS = 12
const MOST_SELECTION = 40_000

export function drawSceneSystemPrompt(width: number, height: number, palette: readonly string[], editing: boolean): string {
  return [
    'You draw vector art for OmbrixDraw, a vector illustration app.',
    `The artboard is ${Math.round(width)} by ${Math.round(height)} units. Put the art inside it.`,
    'Reply with ONE JSON object and nothing else. No prose, no markdown fence.',
    EXAMPLE,
    'Rules:',
    '- Use ONLY those shape kinds, with exactly those field names.',
    '- Colours are hex strings like "#2563eb", or "none".',
    '- Every shape needs a fill, or a stroke, or both. A shape with neither is invisible.',
    '- Earlier items are painted first, so a background goes first and detail last.',
    '- Build a picture out of many simple shapes rather than one enormous path.',
    `- At most ${SCENE_LIMITS.nodes} shapes in total.`,
    ...(palette.length ? [`- The document's palette: ${palette.slice(0, MOST_COLOURS).join(', ')}. Prefer these colours.`] : []),
    ...(editing
      ? [
          '- You are given the current selection as the same JSON. Return the WHOLE selection, changed as asked, keeping the parts the instruction does not mention.',
        ]
      : []),
    'If the request is not something you can draw, reply {"items": []} and nothing else.',
  ].join('\n')
}

export function drawSceneUserMessage(prompt: string, selection: unknown): string {
  if (!selection) return `Draw this:\n\n${prompt}\n\nReturn the JSON now.`
  const text = JSON.stringify(selection)
  const cut = text.length > MOST_SELECTION ? `${text.slice(0, MOST_SELECTION)}…` : text
  return `Here is the current selection:\n\n${cut}\n\n---\n\nChange it as follows:\n${prompt}\n\nReturn the whole selection as JSON now.`
}

const sideOf = (value: unknown, otherwise: number): number => (isNumber(value) && value > 0 ? value : otherwise)

export async function generateDrawScene(request: DrawSceneRequest): Promise<DrawSceneAnswer> {
  const prompt = typeof request.prompt === 'string' ? request.prompt.trim() : ''
  if (!prompt) return { ok: false, error: 'Describe the art you want before generating.' }
  const client = getClient()
  if (!client)
    return {
      ok: false,
      error: 'Add an Anthropic API key in Settings → AI, or turn on the on-device model, to generate art.',
      needsKey: true,
    }
  const palette = Array.isArray(request.palette)
    ? request.palette.filter((one) => typeof one === 'string' && /^#[\da-f]{3,8}$/i.test(one))
    : []
  const system = drawSceneSystemPrompt(sideOf(request.width, 800), sideOf(request.height, 600), palette, !!request.selection)
  const content = drawSceneUserMessage(prompt, request.selection)
  const ask = async (instruction: string) => {
    const body = { model: resolveModel('document'), max_tokens: 8000, system: instruction, messages: [{ role: 'user' as const, content }] }
    return replyText(await client.messages.create(body))
  }
  try {
    const reply = await ask(system)
    if (reply.length > SCENE_LIMITS.reply) return { ok: false, error: 'The model returned more than a drawing; nothing was applied.' }
    let read = validateScene(firstJsonObject(reply))
    if (!read.scene) {
      const again = `${system}\n\nYour previous reply could not be used: ${refusalReason(read.problems)}. Return corrected JSON only.`
      read = validateScene(firstJsonObject((await ask(again)).slice(0, SCENE_LIMITS.reply)))
    }
    const { problems, scene } = read
    if (!scene) return { ok: false, error: `The model did not return art this app can draw — ${refusalReason(problems)}` }
    return { ok: true, scene, problems }
  } catch (fault) {
    return { ok: false, error: `The model could not be reached: ${messageOf(fault)}` }
  }
}
