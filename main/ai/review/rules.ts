// What prompts tell a model about facts. A prompt with the first or the second text counts as content writing, and what
// the model answers to it is reviewed. Each begins with a blank, because prompts append it.
import type { AiTurn } from '../../../shared/ai/messages.ts'

export const GROUNDING_RULE =
  " Ground every specific in what you were given. Write the prose, the structure and ordinary domain knowledge freely, because that is the draft and an empty skeleton is no use. But never present an invented specific as fact: no statistic, study finding, quotation, price, date or market figure you cannot source, and no detail about the reader's own world (their people, customers, revenue, tools, deadlines or past decisions) that the request did not supply. Where such a specific is genuinely needed and was not supplied, write a short bracketed placeholder like [launch date] or [owner name] instead of a plausible guess. A placeholder costs the user seconds to fill in; an invented figure they do not notice can reach a customer. Use placeholders sparingly: most good writing needs none, and a draft peppered with brackets is as useless as one full of invention. Reach for one only where a specific is unavoidable and absent, never as a way to avoid writing. Prefer a shorter, fully grounded draft over a fuller one that is partly fiction."

export const GROUNDING_RULE_SMALL =
  ' Use only facts from the request. Write the prose and the structure yourself, but never state a number, name, date, price, percentage or quotation that the request did not give you. If you need one, write it in square brackets like [launch date]. Never guess a specific.'

export const SHEET_DATA_RULE =
  ' This data is a starting point the user will replace, so make the shape and formats realistic (sensible column types, plausible magnitudes, consistent units and date formats) rather than "example 1". Realistic shape is not licence to assert real-world facts: never give figures for a named company, person, product or period as if they had been measured. When the task concerns records the user already has and did not supply, leave clearly fillable placeholders rather than inventing their numbers.'

export const GROUNDING_RULE_ANSWER =
  " GROUNDING (answers): anything about the user's own world (their company, policies, prices, opening hours, people, customers, numbers, dates, documents and decisions) must come from the material supplied with this request: the retrieved sources, the desk and document context, and the user's own messages. Never fill a gap with a plausible guess. When the material does not cover part of the question, say so plainly, for example \"Your documents don't say when support is open.\", and answer the parts it does cover in full. You may offer general knowledge for such a gap, but only as an offer; give it when the user asks for it, and label it as general knowledge that does not come from their documents. Put the source number in square brackets, like [2], straight after every figure, time, date or price you state, and only cite a source that actually says it. Answer general questions that are not about the user's world from general knowledge as usual."

export const GROUNDING_RULE_ANSWER_SMALL =
  ' GROUNDING (answers): only state facts about the user\'s business that appear in the sources given to you. Never guess a number, time, opening hours, date, price or name. If the sources do not say, write "Your documents don\'t say" and what is missing. Put the source number like [1] after every figure, time, date or price.'

export const isContentWriting = (system: string): boolean =>
  system.includes(GROUNDING_RULE.slice(1)) || system.includes(GROUNDING_RULE_SMALL.slice(1))

/** For a small model, which loses itself in the long rule. */
export const withSmallRule = (system: string): string => system.replaceAll(GROUNDING_RULE, GROUNDING_RULE_SMALL)

/** What an answer may rest on: not the model's own earlier turns. */
export const suppliedText = (system: string, turns: readonly { role: AiTurn['role']; content: string }[]): string =>
  [system, ...turns.filter(({ role }) => role === 'user').map(({ content }) => content)].join('\n')
