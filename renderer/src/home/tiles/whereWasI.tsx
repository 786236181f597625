export { LastDeskCard as default } from '../cards/LastDeskCard.tsx'
