// The address under which the page shows stored pictures, films and widgets.
import { standInAddress } from '../../../../bridge/pageAddress.ts'
import { openLink } from './pageLink.ts'

let files = '/-/'
void openLink().then((link) => {
  files = link.files
})

/** Turns `zv-file://…` and its kin into what pictures, frames and fetch can load; other addresses stay as they are. */
export function pageAddress(address: string): string {
  return standInAddress(address, files)
}
