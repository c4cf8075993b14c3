/** A picture on its way from a screen, which read it from a file. */
export interface PictureFile {
  mime: string
  dataB64: string
}
