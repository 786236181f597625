// How prompts tell a model to use what was found on the web for it.

/** For rows, cells and lists. */
export const DATA_RESEARCH_RULE =
  '\n\nWHEN WEB RESEARCH IS SUPPLIED BELOW: the values must come from it. Use the real names, figures and dates in the findings, not plausible ones you recall. Where a finding does not give a value, leave that cell EMPTY — a blank the user can fill is honest, and an invented value sitting next to researched ones is the worst outcome here.'

/** For texts. */
export const PROSE_RESEARCH_RULE =
  '\n\nWHEN WEB RESEARCH IS SUPPLIED WITH THE REQUEST: build on it. Use the real names, figures and dates it gives, and attribute them in line (for example "according to <domain>"). Do NOT add facts from memory alongside them. Where the research does not cover something the request asks for, say plainly that it is not covered rather than filling the gap — a draft that names its gaps can be finished; one that hides them cannot be trusted.'
