import { defineScreen } from '../lib/view/screen.ts'

export const screens = [
  defineScreen('ombripeople', () => import('./home/PeopleScreen.tsx')),
  defineScreen('organization', () => import('./admin/OrganisationAdmin.tsx')),
  defineScreen('people-map', () => import('./map/PeopleMapView.tsx')),
]
