// The sections that a Brief is written in.
export interface MeetingTemplate {
  id: string
  name: string
  sections: readonly string[]
}

export const DEFAULT_TEMPLATE: MeetingTemplate = {
  id: 'decisions',
  name: 'Decisions & Actions',
  sections: ['What happened', 'Decisions', 'Open questions'],
}
export const MEETING_TEMPLATES: readonly MeetingTemplate[] = [
  DEFAULT_TEMPLATE,
  { id: 'client', name: 'Client Call', sections: ['Context', 'What they need', 'Commitments', 'Risks'] },
  { id: 'one-on-one', name: '1:1', sections: ['How things are going', 'Wins', 'Concerns', 'Agreed next steps'] },
  { id: 'interview', name: 'Interview', sections: ['Background', 'Signals', 'Concerns', 'Where this leans'] },
]
