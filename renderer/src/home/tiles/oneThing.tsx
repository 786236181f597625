export { OneThingNowCard as default } from '../cards/OneThingNowCard.tsx'
