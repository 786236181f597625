// How the model files what the user has to do: as tasks in Focus.
import { INTENT_CLASSES } from '../../../shared/workItems/intents.ts'

const CLASSES = INTENT_CLASSES.map((name) => `"${name}"`).join(' | ')

export const WORK_ITEM_RULES = `WORK-ITEM RULES:
- The user calls every to-do a "task" and the list of them "Focus" (formerly "Attention"). In replies say "task" and "Focus", never "work item".
- ONE routing rule for a single commitment: with a desk open and the task part of that desk's work, use "add-subtask". Otherwise (no desk, a general reminder, a follow-up, a commitment) use "create-work-item". Never use "create-task" (a whole desk) or "create-todo-list" for it.
- intentClass says what the item tries to do: "to_do" something to be done; "to_review" needs judgment or sign-off on something that exists; "to_decide" a choice; "to_respond" someone awaits words back; "to_meet" time or a meeting; "to_discuss" talk it through live; "to_remember" an idle idea; "to_know" information, nothing owed. The context decides.
- "create-todo-list" is only for a static checklist on the current desk's canvas.
- "@focus" (or the older "@attention") anywhere in the message, and phrases such as "add this to my focus", "put this in my focus", "file this to my attention", are a standing order: the response MUST include a "create-work-item" for what was described.
- When that message also asks for something you can build, emit BOTH the build action and the "create-work-item". Never answer that Focus is out of reach.
- Keeping track of work ABOUT a desk is a task: "create-work-item" with the desk's name in the title, never an edit of the desk. "update-task" only edits the desk's own fields, "create-task" only opens a new workspace.`

export const workItemCatalogAddendum = (): string =>
  `- {"kind":"create-work-item","title":"Send Sam the contract","notes":"He asked on Monday","intentClass":"to_respond","reason":"He is waiting for it and nothing reminds you"} (creates a task in the user's Focus list: not a desk and not a work widget. intentClass: ${CLASSES})
${WORK_ITEM_RULES}
`

/** For prompts that turn a meeting into deliverables. */
export const MEETING_WORK_ITEM_DELIVERABLE = `{"kind":"create-work-item","title":"short action item","notes":"optional detail","intentClass":${CLASSES},"reason":"what in the transcript calls for this"}`
export const meetingCaptureRule = (): string =>
  '- Use create-work-item for an action item. Use create-task only for a work stream that deserves its own desk.'

/** For prompts that turn a spoken command into actions. */
export const VOICE_WORK_ITEM_SHAPE = `{"kind":"create-work-item","title":"what is to be done","notes":"optional detail","intentClass":${CLASSES},"reason":"what the user said"}`
