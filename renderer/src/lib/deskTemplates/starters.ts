// The six templates that come with the application. They are never stored; their ids begin with "starter-".
import type { Template, TemplateWidget } from '../../../../shared/records/desk.ts'

const STICKY_YELLOW = '#fef08a'
/** 25 minutes, not started. */
const STARTER_TIMER_CONTENT = '{"targetSec":1500,"elapsedSec":0,"state":"idle","startedAt":null}'

const lines = (...parts: string[]) => parts.join('\n')
// Written as an escape, since editors strip a blank at the end of a line.
const bullet = '\u2022\u0020'

function makeTemplateWidget(
  kind: string,
  title: string,
  content: string,
  x: number,
  y: number,
  width: number,
  height: number,
  color: string | null = null,
): TemplateWidget {
  return { kind, title, content, x, y, width, height, color }
}

const starter = (id: string, name: string, description: string, widgets: TemplateWidget[]): Template => ({
  id: `starter-${id}`,
  name,
  description,
  sourceTaskId: null,
  createdAt: 0,
  widgets,
})

export const STARTER_TEMPLATES: readonly Template[] = [
  starter('daily-focus', 'Daily Focus', 'Top three for today, a focus timer, and a running log.', [
    makeTemplateWidget('sticky', '', lines('Top 3 today', '1.', '2.', '3.'), 60, 60, 280, 240, STICKY_YELLOW),
    makeTemplateWidget('timer', '', STARTER_TIMER_CONTENT, 380, 60, 224, 224),
    makeTemplateWidget('note', 'Notes & log', '', 60, 330, 544, 300),
  ]),
  starter('project-hub', 'Project Hub', 'A brief, goals, risks, and a decisions log to run a project.', [
    makeTemplateWidget('page', 'Brief', '', 60, 80, 480, 420),
    makeTemplateWidget('sticky', '', lines('Goals', bullet), 580, 80, 260, 200, STICKY_YELLOW),
    makeTemplateWidget('sticky', '', lines('Risks / blockers', bullet), 580, 300, 260, 200, '#fecaca'),
    makeTemplateWidget('note', 'Decisions log', '', 60, 520, 480, 260),
  ]),
  starter('research', 'Research', 'A browser, a findings doc, sources, and open questions.', [
    makeTemplateWidget('webview', 'Browser', '', 60, 60, 760, 520),
    makeTemplateWidget('page', 'Findings', '', 840, 60, 460, 360),
    makeTemplateWidget('sticky', '', lines('Open questions', bullet), 840, 440, 260, 200, STICKY_YELLOW),
    makeTemplateWidget('markdown', 'Sources', '', 60, 600, 460, 280),
  ]),
  starter('writing', 'Writing', 'A roomy draft with an outline and an ideas/cuts board beside it.', [
    makeTemplateWidget('page', 'Draft', '', 60, 60, 640, 640),
    makeTemplateWidget('sticky', '', lines('Outline', bullet), 730, 60, 260, 300, STICKY_YELLOW),
    makeTemplateWidget('sticky', '', lines('Ideas / cuts', bullet), 730, 390, 260, 300, '#bfdbfe'),
  ]),
  starter('weekly-plan', 'Weekly Plan', 'Priorities, a Mon–Fri plan, a timer, and a wins/reflection note.', [
    makeTemplateWidget('sticky', '', lines("This week's priorities", '1.', '2.', '3.'), 60, 60, 280, 240, STICKY_YELLOW),
    makeTemplateWidget('note', 'Mon–Fri plan', '', 380, 60, 520, 320),
    makeTemplateWidget('timer', '', STARTER_TIMER_CONTENT, 940, 60, 224, 224),
    makeTemplateWidget('sticky', '', lines('Wins / reflection', bullet), 380, 410, 280, 220, '#bbf7d0'),
  ]),
  starter('brainstorm', 'Brainstorm', 'A mind map to explore an idea, with seed and wild-ideas notes.', [
    makeTemplateWidget('mindmap', 'Mind map', '', 60, 60, 760, 520),
    makeTemplateWidget('sticky', '', 'Seed idea', 840, 60, 260, 180, STICKY_YELLOW),
    makeTemplateWidget('sticky', '', lines('Wild ideas', bullet), 840, 260, 260, 320, '#e9d5ff'),
  ]),
]

export const isStarterTemplate = (template: Pick<Template, 'id'>): boolean => template.id.startsWith('starter-')
