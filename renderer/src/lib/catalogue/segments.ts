// What the three segments of the application say about themselves and their pages. The screens behind the pages belong to the shell.
import type { Tone } from '../kit/tones.ts'
import type { Segment } from '../view/views.ts'
import { findSectionEntry } from './navSections.ts'

export interface SegmentApp {
  key: string
  label: string
  icon: string
  blurb: string
  tone: Tone
}
export interface SegmentDefinition {
  kind: Exclude<Segment, 'office'>
  wordmark: string
  title: string
  subtitle: string
  icon: string
  apps: readonly SegmentApp[]
}

type Kind = SegmentDefinition['kind']

function define(kind: Kind, texts: Omit<SegmentDefinition, 'kind' | 'apps'>, blurbs: Readonly<Record<string, string>>): SegmentDefinition {
  const apps = Object.entries(blurbs).map(([key, blurb]): SegmentApp => {
    const entry = findSectionEntry(kind, key)
    return { key, blurb, label: entry?.label ?? key, icon: entry?.icon ?? 'apps', tone: entry?.tone ?? 'stone' }
  })
  return { kind, ...texts, apps }
}

export const SEGMENTS: Readonly<Record<Kind, SegmentDefinition>> = {
  ombridesk: define(
    'ombridesk',
    {
      wordmark: 'OMBRIXDESK',
      title: 'OmbrixDesk',
      subtitle: 'Your workspace. Your desk, plans, tasks, calendar and files in one place.',
      icon: 'desktop_windows',
    },
    {
      home: 'Your dashboard and what is next',
      desk: 'The working canvas you build on',
      workspaces: 'Organisations and sub-workspaces',
      plans: 'Timelines, milestones and Gantt charts',
      tasks: 'Every desk across your rooms, in one list',
      recent: 'Documents you last opened',
    },
  ),
  ombripeople: define(
    'ombripeople',
    {
      wordmark: 'OMBRIXPEOPLE',
      title: 'OmbrixPeople',
      subtitle: 'Your team. Who is here, the people directory and your organisation map.',
      icon: 'groups',
    },
    {
      home: 'Team status and who is around',
      directory: 'Everyone in your workspace',
      workspaces: 'Members, roles, offices and profiles',
      map: 'Everyone by office and reporting line',
    },
  ),
  zuderuvoze: define(
    'zuderuvoze',
    {
      wordmark: 'OMBRIXBRAIN',
      title: 'OmbrixBrain',
      subtitle: 'Your knowledge, search, automation and insights, with AI woven through.',
      icon: 'neurology',
    },
    {
      home: 'Your dashboard for what the workspace knows',
      ask: 'Your knowledge base, ask anything',
      search: 'Find anything across your workspace',
      map: 'Your knowledge as a linked graph',
      decisions: 'What was decided, and what a change puts at risk',
      assemble: 'Gather related items into a new desk',
      flows: 'Automations that run your work',
      agents: 'Standing AI workers on your desks',
      ops: 'Your agent workforce: triage, proposals and boardrooms',
      connect: 'Your connected apps and integrations',
      api: 'Connect and call external services',
      insights: 'Dashboards and reporting',
    },
  ),
}
