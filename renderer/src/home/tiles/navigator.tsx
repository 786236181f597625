export { NavigatorCard as default } from '../cards/NavigatorCard.tsx'
