// Among the filled icons of rows and tabs a line drawing looks like a hole: these have a filled twin in the icon font.
const twins: Record<string, string> = {
  'ombrix:home': 'home',
  'ombrix:design': 'palette',
  'ombrix:sign': 'ink_pen',
  'ombrix:chat': 'forum',
}

export const solidIcon = (icon: string) => twins[icon] ?? icon
