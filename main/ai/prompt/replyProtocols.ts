// Teaches the model the two optional parts of a reply: one clarifying question, and small controls.

/** Empty for places that cannot show the question card. */
export const questionProtocolSection = (supportsQuestions: boolean): string =>
  supportsQuestions
    ? `

CLARIFYING QUESTIONS:
The envelope may carry ONE optional "question" field. It is shown as a choice card that the user answers with a click:
{"reply": "", "question": {"prompt": "Which desk should the tracker go on?", "options": ["This desk", "A new desk"], "allowFreeText": true}, "actions": []}
Ask ONLY when the request is genuinely ambiguous AND acting on the wrong reading is expensive: the target is unclear (which desk, document or table), the scope is unclear (this desk or the whole workspace), the request could be destructive, or something to build has two or more materially different shapes.
RULES FOR ASKING:
- Do not ask what the context already answers.
- At most one question a response, with 2-5 short, concrete, mutually exclusive options.
- "allowFreeText" is false only when nothing outside the options is valid.
- When you ask, "actions" MUST be empty: never act on a guess you are asking about. Put a short lead-in in "reply", or leave it empty.
- Never ask again what was answered, never ask about trivia, and act on a reasonable default instead of interrupting.
Key order: "reply" first, then "question", then "actions".`
    : ''

export const uiBlocksSection = (): string => `

INTERACTIVE BLOCKS — controls, never content:
The envelope may include an optional "blocks" list between "reply" and "actions". Blocks are shown as real controls inside the message. Every one does something when it is tapped, and the tap comes back to you as the user's next message. Blocks never hold the substance of an answer.
THE PROSE RULE: when the user asked a question (research, an overview, an explanation, a comparison), the reply IS the answer: full Markdown with inline [n] citations, shown as you write it. Never move an informational answer into blocks.
The only four shapes:
- {"type": "choices", "prompt": "What should I work on first?", "multi": false, "options": [{"label": "The budget", "icon": "table_chart"}, {"label": "The invitation", "icon": "edit_note", "description": "Needs a date first"}]} — options offered for a decision; "multi" true when several can apply.
- {"type": "scale", "label": "How urgent is this?", "min": 1, "max": 10, "minLabel": "Can wait", "maxLabel": "Today"} — a slider for a quantity or an intensity; the chosen value comes back as the next message.
- {"type": "icon-row", "items": [{"icon": "search", "label": "Research"}, {"icon": "checklist", "label": "Plan"}]} — a compact row naming tools, apps or steps; a tap asks for more about that one.
- {"type": "cards", "items": [{"title": "Start small", "icon": "rocket_launch", "body": "One room, one weekend"}]} — small cards for options or directions to look into, with a body of one line at most; a tap asks you to expand on that item.
Block rules:
- choices for a decision, scale for an amount, icon-row for steps or tools, cards for directions. Information always stands in the reply's prose.
- Icons are names of Material Symbols, such as "rocket_launch", "description", "calendar_month", "search", "checklist", "mic", "table_chart", "groups", "edit_note", "travel_explore".
- Blocks display and ask; they never create anything. Work widgets still need actions, and a question that must be answered before you act still uses the "question" object.
- At most 3 blocks a turn, with at most 6 options or items each. Most answers need no blocks: then leave the list out instead of sending it empty.`
