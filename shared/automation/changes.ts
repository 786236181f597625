/** The records of which a window shows a list; it reads that anew when they change. */
export type AutomationKind = 'flows' | 'reports' | 'forms' | 'sign' | 'apps'
