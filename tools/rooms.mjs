// Which room may lean on which.
const tests = '\\.test\\.tsx?$'
const rooms = '^(shared|bridge|main|worker|renderer|service|e2e|bench|tools)/'
const room = (name, ...allowed) => ({
  name: `${name} leans on ${allowed.join(' and ') || 'nothing else'}`,
  severity: 'error',
  from: { path: `^${name}/`, pathNot: tests },
  to: { path: rooms, pathNot: `^(${[name, ...allowed].join('|')})/` },
})

export default {
  forbidden: [
    room('shared'),
    room('bridge', 'shared'),
    room('main', 'shared', 'bridge'),
    room('worker', 'shared'),
    room('service', 'shared'),
    room('renderer', 'shared', 'bridge'),
    {
      name: 'shared and bridge know no Node',
      severity: 'error',
      from: { path: '^(shared|bridge)/', pathNot: tests },
      to: { dependencyTypes: ['core'] },
    },
    {
      name: 'shared and bridge take only small pure packages',
      severity: 'error',
      from: { path: '^(shared|bridge)/', pathNot: tests },
      to: {
        path: 'node_modules/',
        pathNot: 'node_modules/(@noble/hashes|clipper-lib|entities|fflate|hyphenated-en-us|numfmt|rrule-temporal|uqr|y-protocols|yjs)/',
      },
    },
    {
      name: 'lib leans on no area',
      severity: 'error',
      from: { path: '^renderer/src/lib/' },
      to: { path: '^renderer/src/', pathNot: '^renderer/src/lib/' },
    },
    {
      name: 'an area is entered by its index.ts',
      severity: 'error',
      from: { path: '^renderer/src/([^/]+)/' },
      to: { path: '^renderer/src/', pathNot: ['^renderer/src/(lib|$1)/', '^renderer/src/[^/]+/index.ts$'] },
    },
    {
      name: 'shell stands above the areas',
      severity: 'error',
      from: { path: '^renderer/src/', pathNot: ['^renderer/src/shell/', '^renderer/src/main.tsx$'] },
      to: { path: '^renderer/src/shell/' },
    },
    {
      name: 'the platform is reached by its contract',
      severity: 'error',
      from: { path: '^main/', pathNot: ['^main/(platform|start)/', '^main/index.ts$', tests] },
      to: { path: '^main/platform/', pathNot: '^main/platform/contract.ts$' },
    },
    { name: 'no circle', severity: 'error', from: {}, to: { circular: true } },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsPreCompilationDeps: true,
    enhancedResolveOptions: { extensions: ['.ts', '.tsx', '.js'] },
  },
}
