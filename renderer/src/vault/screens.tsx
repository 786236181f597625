import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('vault', () => import('./VaultView.tsx'))]
