import { defineScreen } from '../lib/view/screen.ts'

declare module '../lib/view/views.ts' {
  interface ViewKinds {
    'people-home': object
  }
}

export const screens = [
  defineScreen('people-home', () => import('./home/PeopleHomeScreen.tsx')),
  defineScreen('organization', () => import('./admin/OrganisationAdmin.tsx')),
  defineScreen('people-map', () => import('./map/PeopleMapView.tsx')),
]
