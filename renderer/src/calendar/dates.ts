// Days in words. Making a formatter for each text would take longer than drawing the rest of a month.
const inEnglish = (parts: Intl.DateTimeFormatOptions) => {
  const { format } = new Intl.DateTimeFormat('en-GB', parts)
  return (time: number): string => format(time)
}

/** "Thursday 12 March" */
export const longDay = inEnglish({ weekday: 'long', day: 'numeric', month: 'long' })
export const shortWeekday = inEnglish({ weekday: 'short' })
export const dayAndMonth = inEnglish({ day: 'numeric', month: 'long' })
export const monthName = inEnglish({ month: 'long' })
