// The checks before printing.
import type { DesignAddition } from '../editor/additions.ts'
import { OpenPreflightPanel } from './PreflightPanel.tsx'

export const addition: DesignAddition = {
  panels: [{ id: 'preflight', title: 'Preflight for print', icon: 'rule', order: 3, width: 320, pinnable: true, Body: OpenPreflightPanel }],
  commands: (session) => [
    {
      id: 'ds-preflight',
      label: 'Preflight for print…',
      group: 'Review',
      icon: 'fact_check',
      keywords: 'check resolution bleed trim press',
      run: () => session.state.panels.includes('preflight') || session.togglePanel('preflight'),
    },
  ],
  menus: { tools: ['preflight'] },
}
