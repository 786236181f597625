// The assistant's actions on a piece of selected text: their menu labels and what the model is asked to do.

export interface AiTextAction {
  id: string
  label: string
  instruction: string
}

/** These rewrite the text. */
export const AI_DIRECT_ACTIONS = [
  { id: 'expand', label: 'Expand', instruction: 'Expand this text with more detail and supporting points, keeping the same voice.' },
  {
    id: 'simplify',
    label: 'Simplify',
    instruction: 'Simplify this text so it is easy to read, removing jargon and shortening sentences.',
  },
  { id: 'summarise', label: 'Summarise', instruction: 'Summarise this text concisely, keeping the key points.' },
  { id: 'rewrite', label: 'Rewrite', instruction: 'Rewrite this text to read more clearly and naturally, preserving the meaning.' },
  { id: 'grammar', label: 'Fix grammar', instruction: 'Fix the spelling, grammar and punctuation. Change nothing else.' },
  {
    id: 'clarity',
    label: 'Improve clarity',
    instruction: 'Improve the clarity and flow without changing the meaning or adding new information.',
  },
  {
    id: 'continue',
    label: 'Continue writing',
    instruction:
      'Continue writing from where this text ends, in the same voice and style. Return the original text followed by the continuation.',
  },
] as const satisfies readonly AiTextAction[]

/** These answer about the text and leave it as it is. */
export const AI_READ_ACTIONS = [
  {
    id: 'explain',
    label: 'Explain',
    instruction:
      'Explain this text in plain language: what it says and what it means. Use only what the text itself says; do not add facts, figures or names it does not contain.',
  },
] as const satisfies readonly AiTextAction[]

export const AI_TEXT_ACTIONS: readonly AiTextAction[] = [...AI_DIRECT_ACTIONS, ...AI_READ_ACTIONS]
export const AI_TONES = ['Professional', 'Casual', 'Friendly', 'Direct', 'Concise', 'Formal'] as const
export const AI_LANGUAGES = ['English', 'Spanish', 'French', 'German', 'Japanese', 'Chinese'] as const

export const AI_MENU_LABELS = {
  aiAssist: 'AI Assist',
  changeTone: 'Change tone',
  translate: 'Translate',
  customTone: 'Custom tone…',
  customLanguage: 'Custom language…',
  customPrompt: 'Custom prompt…',
} as const

export interface ResolvedTextAction {
  label: string
  instruction: string
  /** The user still types the tone, the language or the prompt, which then follows the instruction. */
  awaitsInput: boolean
}

/** What an id of the assistant's menu ("expand", "tone:Formal", "custom" …) asks for; null for an unknown one. */
export function resolveTextAction(id: string): ResolvedTextAction | null {
  const action = AI_TEXT_ACTIONS.find((one) => one.id === id)
  if (action) return { label: action.label, instruction: action.instruction, awaitsInput: false }

  const colon = id.indexOf(':')
  const kind = colon < 0 ? id : id.slice(0, colon)
  const choice = colon < 0 ? '' : id.slice(colon + 1)
  if (kind === 'tone' && (AI_TONES as readonly string[]).includes(choice)) {
    return {
      label: `Tone ${choice}`,
      instruction: `Rewrite this text in a ${choice.toLowerCase()} tone, keeping its meaning and its language.`,
      awaitsInput: false,
    }
  }
  if (kind === 'translate' && (AI_LANGUAGES as readonly string[]).includes(choice)) {
    return {
      label: `Translate to ${choice}`,
      instruction: `Translate this text into ${choice}, keeping its meaning, tone and formatting.`,
      awaitsInput: false,
    }
  }
  if (id === 'custom-tone') {
    return {
      label: 'Custom tone',
      instruction: 'Rewrite this text, keeping its meaning and its language, in this tone:',
      awaitsInput: true,
    }
  }
  if (id === 'custom-language') {
    return {
      label: 'Translate',
      instruction: 'Translate this text, keeping its meaning, tone and formatting, into this language:',
      awaitsInput: true,
    }
  }
  return id === 'custom' ? { label: 'Custom prompt', instruction: '', awaitsInput: true } : null
}
