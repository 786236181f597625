export { AppLauncherCard as default } from '../shortcuts/AppLauncherCard.tsx'
