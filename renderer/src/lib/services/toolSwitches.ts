// Which tools are on for the user. No setting turns one off yet.
export type ToolId = 'calendar' | 'documents' | 'people-map' | 'calls'
export const isToolOn = (_tool: ToolId): boolean => true
