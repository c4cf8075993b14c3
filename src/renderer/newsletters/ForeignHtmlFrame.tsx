import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { ServerHtmlFrame } from '#ui/ServerHtmlFrame.tsx'

const PICTURE_HOSTS = [kivoConfig.storageUrl, kivoConfig.picturesUrl]
  .filter((url) => URL.canParse(url))
  .map((url) => new URL(url).origin)

/** A design may have been made by anyone: it shows its own styles, and pictures that the service has copied. */
const THUMBNAIL_CSP = `default-src 'none'; style-src 'unsafe-inline'; img-src data: ${PICTURE_HOSTS.join(' ')}`

interface ForeignHtmlFrameProps {
  html: string
  title: string
  className?: string
}

export const ForeignHtmlFrame = (props: ForeignHtmlFrameProps) => <ServerHtmlFrame policy={THUMBNAIL_CSP} {...props} />
