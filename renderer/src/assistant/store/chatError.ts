// A failure of the model as the user should read it.

/** Words that mean something to those who build models only. */
const TECHNICAL =
  /\b(?:E[A-Z]{5,}|0x[0-9a-f]+|HTTP \d{3}|status code|stack|undefined|null|NaN|JSON|tokens?|tokenizer|logits?|gguf|llama|ggml|kv[- ]?cache|batch size|context size|n_ctx|grammar|sampler|SIG[A-Z]{3,}|exit code|(?:Type|Reference|Range)Error|vram|segfault)\b/
const LOST_ANSWER = 'The on-device model could not write an answer this time. Nothing was sent anywhere. Try again or rephrase it.'

export function humaniseChatError(text: string): string {
  // What the model on this device could not do is told in whole sentences already.
  if (!TECHNICAL.test(text) || text.startsWith('The on-device model ')) return text
  const kept = text
    .replace(/\s*\([^()]*\)/g, (part) => (TECHNICAL.test(part) ? '' : part))
    .split(/(?<=[.!?])\s+/)
    .filter((sentence) => sentence.trim() && !TECHNICAL.test(sentence))
    .join(' ')
  return kept.trim() || LOST_ANSWER
}
