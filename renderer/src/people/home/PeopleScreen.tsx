// The pages of the people segment that have no screen of their own.
import type { ViewKinds } from '../../lib/view/views.ts'
import OrganisationAdmin from '../admin/OrganisationAdmin.tsx'
import PeopleMapView from '../map/PeopleMapView.tsx'
import { PeopleHomeView } from './PeopleHomeView.tsx'

export default function PeopleScreen({ app }: ViewKinds['ombripeople']) {
  if (app === 'workspaces') return <OrganisationAdmin />
  return app === 'map' ? <PeopleMapView /> : <PeopleHomeView />
}
