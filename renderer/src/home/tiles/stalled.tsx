export { StalledDeskCard as default } from '../cards/StalledDeskCard.tsx'
