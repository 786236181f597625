/*
 * Registers the design screen, whose hub is loaded by a dynamic import.
 */
import { defineScreen } from '../lib/view/screen.ts'

export const screens = [defineScreen('design', () => import('./hub/DesignHub.tsx'))]
