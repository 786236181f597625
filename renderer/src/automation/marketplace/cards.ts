// The starter templates as the Marketplace offers them, in their categories.
export interface TemplateCard {
  /** As the core knows it. */
  key: string
  icon: string
  name: string
  description: string
  /** A line for each thing that it makes. */
  creates: readonly string[]
}
export const TEMPLATE_CATEGORIES: readonly { name: string; cards: readonly TemplateCard[] }[] = [
  {
    name: 'Plan and track',
    cards: [
      {
        key: 'sprint-board',
        icon: 'view_kanban',
        name: 'Sprint board',
        description: 'See at a glance what is to do, what is being done and what is finished.',
        creates: ['A table with three first tasks'],
      },
      {
        key: 'content-calendar',
        icon: 'calendar_month',
        name: 'Content calendar',
        description: 'Plan posts, articles and mails from the first idea to the day they go out.',
        creates: ['A table with channel, date and status'],
      },
      {
        key: 'client-tracker',
        icon: 'handshake',
        name: 'Client tracker',
        description: 'Keep every client with their stage, their value and what comes next.',
        creates: ['A table of clients'],
      },
    ],
  },
  {
    name: 'Let it run by itself',
    cards: [
      {
        key: 'weekly-report',
        icon: 'bar_chart',
        name: 'Weekly report',
        description: 'A short written summary of your open work, every week.',
        creates: ['A table of work', 'A weekly report about it'],
      },
      {
        key: 'daily-standup',
        icon: 'bolt',
        name: 'Daily standup',
        description: 'Begin each day with three questions and a desk to answer them on.',
        creates: ['A flow that runs every day'],
      },
    ],
  },
  {
    name: 'Know together',
    cards: [
      {
        key: 'team-wiki',
        icon: 'menu_book',
        name: 'Team wiki',
        description: 'Write down once how you work, so that people and AI can look it up.',
        creates: ['An entry on how you work', 'A glossary'],
      },
    ],
  },
]
