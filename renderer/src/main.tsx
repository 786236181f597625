import './trustedTypes.ts'
import './lib/api/index.ts'
import './styles/tokens.css'
import './styles/fonts.css'
import './styles/base.css'
import { createRoot } from 'react-dom/client'
import { loadFirstScreen } from './shell/root/firstScreen.ts'
import { startBeforeFirstPaint } from './shell/root/start.ts'
import { WindowRoot } from './shell/root/WindowRoot.tsx'

void loadFirstScreen()
startBeforeFirstPaint()
const place = document.getElementById('root')
if (place) createRoot(place).render(<WindowRoot />)
