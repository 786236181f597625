export { followReminders } from './reminders.ts'
