/*
 * Reads stored help videos into a known shape and checks what is typed for a new or edited one.
 * Stored data enters through `helpVideos`, which drops entries lacking a text title or link. A
 * draft goes through `tidyVideo`, which `videoErrors` applies too, so lengths are judged after
 * trimming.
 */
import type { HelpVideo } from '#shared/practice/receptionist.ts'
import { shownHost } from '#shared/values/links.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

import { VIDEO_URL_ERROR, type FieldErrors, type VideoField } from './knowledgeErrors.ts'

export const MAX_HELP_VIDEOS = 40
export const VIDEO_TITLE_MAX = 80
export const VIDEO_URL_MAX = 500
export const VIDEO_ABOUT_MAX = 200

export type VideoDraft = Record<VideoField, string>

export const helpVideos = (value: unknown): HelpVideo[] =>
  listOf(value)
    .map(recordOf)
    .filter(({ title, url }) => typeof title === 'string' && typeof url === 'string')
    .map((video) => ({ ...video, title: textOf(video.title), url: textOf(video.url), about: textOf(video.about) }))

/**
 * A missing or empty id leaves the key out, and extra keys that `helpVideos` let through are
 * dropped here.
 */
export const helpVideosPatch = (list: readonly HelpVideo[]): HelpVideo[] =>
  list.map(({ id, title, url, about }) => ({ ...(id && { id }), title, url, about }))

/**
 * Spreading null adds nothing, so a new video has no id, while an edited one keeps its own.
 */
export const tidyVideo = (video: HelpVideo | null, { title, url, about }: VideoDraft): HelpVideo => ({
  ...video,
  title: title.trim(),
  url: url.trim(),
  about: about.trim(),
})

/** "youtu.be/abc" becomes a link. What has a scheme already stays as it is. */
export function withScheme(text: string): string {
  const link = text.trim()
  // "parking" has no dot between characters, so it isn't taken for a host and gets no prefix.
  return !/^[a-z][a-z\d+.-]*:/i.test(link) && /^[^\s/]+\.[^\s/]/.test(link) ? `https://${link}` : link
}

function isHttpsUrl(text: string): boolean {
  const url = URL.canParse(text) ? new URL(text) : null
  return url?.protocol === 'https:' && url.hostname !== ''
}

export const videoHost = (link: string): string => shownHost(link) || link

function urlError(url: string): string | false {
  if (!url) return 'Add the link to the video.'
  if (url.length > VIDEO_URL_MAX) return `That link is too long (${VIDEO_URL_MAX} characters at most).`
  return !isHttpsUrl(url) && VIDEO_URL_ERROR
}

export function videoErrors(draft: VideoDraft): FieldErrors['fields'] {
  const { title, url, about } = tidyVideo(null, draft)
  const errors = {
    title: title
      ? title.length > VIDEO_TITLE_MAX && `Keep the title to ${VIDEO_TITLE_MAX} characters.`
      : 'Add a title.',
    url: urlError(url),
    about: about.length > VIDEO_ABOUT_MAX && `Keep this to ${VIDEO_ABOUT_MAX} characters.`,
  }
  // Passed checks leave `false`, which is dropped: an empty object means no errors.
  return Object.fromEntries(Object.entries(errors).filter(([, text]) => text))
}
