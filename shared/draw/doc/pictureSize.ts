// How large a picture file is, as its first bytes say.
export interface PictureSize {
  w: number
  h: number
  /** Pixels per inch. */
  ppi?: number
  orientation?: number
}
