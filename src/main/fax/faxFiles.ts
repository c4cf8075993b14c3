/*
 * Composes page images into a PDF, prints them, and saves an opened fax or confirmation as a file.
 * Composing and printing share one path: check the images, build an HTML page, hand it to the
 * renderer or the print dialog. Saving takes its bytes from the fax core's open methods and passes
 * their refusals on unchanged.
 */
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import { MAX_FAX_PAGES, MAX_PRINT_PAGES, type FaxAnswer } from '#shared/practice/fax.ts'

import { refused } from './faxApi.ts'
import type { FaxCore } from './faxCore.ts'

export interface FaxFilesDeps extends Pick<FaxCore, 'open' | 'openConfirmation'> {
  startSaving: typeof startSaving
  htmlToPdf: (html: string) => Promise<Uint8Array>
  showPrintDialog: (html: string) => Promise<void>
  today: () => Promise<string>
  log: LogEvent
  warn: LogEvent
}

/**
 * Images go into an src attribute as they are, so the pattern spans the whole string and admits no
 * quote or angle bracket. "data:image/png;base64,AAAA" passes; a web address or an SVG doesn't.
 */
const PAGE_IMAGE = /^data:image\/(png|jpeg);base64,[A-Za-z0-9+/=]+$/

// An image of the full 11 inches would push a blank page after it.
const LAYOUTS = {
  sheet: '@page{size:8.5in 11in}img{width:8.5in;height:10.99in;object-fit:contain}',
  plain: 'img{width:100%;height:auto;max-height:99.9vh;object-fit:contain}',
}

const arePageImages = (images: readonly string[], most: number) =>
  images.length > 0 && images.length <= most && images.every((image) => PAGE_IMAGE.test(image))

/**
 * The policy allows only data: images and inline styles, so the page loads nothing from the
 * network. The break sits between images, not before the first, so three images start three pages
 * without a blank one in front.
 */
const printHtml = (images: readonly string[], mode: keyof typeof LAYOUTS) =>
  `<!doctype html><meta charset="utf-8"><title>Fax</title>
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; img-src data:; style-src 'unsafe-inline'">
<style>@page{margin:0}html,body{margin:0;padding:0;background:#fff}img{display:block}img+img{break-before:page}${LAYOUTS[mode]}</style>
${images.map((image) => `<img src="${image}" alt="">`).join('')}`

/** Saving, printing and composing. Only the save dialog ever puts a fax on the disk. */
export function createFaxFiles({ startSaving, htmlToPdf, showPrintDialog, today, log, warn, ...core }: FaxFilesDeps) {
  // Takes the opener and the wording first, and returns the method that needs only a fax id.
  const downloadOf =
    (open: FaxCore['open'], title: string, name: string, event: string) =>
    async (faxId: string): Promise<FaxAnswer<{ saved: boolean }>> => {
      // Called before the first await; below open, it would run only once the fax had arrived.
      const save = startSaving()
      const opened = await open(faxId)
      if (!opened.ok) return opened
      const bytes = Buffer.from(opened.pdfB64, 'base64')
      const result = await save({ title, name: `${name} ${await today()}.pdf`, isNeutral: true, bytes })
      // A result with neither an error nor a path still counts as ok, with saved: false, and isn't
      // logged as a download.
      if ('error' in result) {
        warn('fax_save_failed', { faxId, error: result.error })
        return refused('FAX_SAVE_FAILED')
      }
      if ('path' in result) log(event, { faxId })
      return { ok: true, saved: 'path' in result }
    }

  async function composePdf(images: string[]): Promise<FaxAnswer<{ pdfB64: string }>> {
    // Refuses an empty list, one with more than MAX_FAX_PAGES images, or one with a single image
    // of another form.
    if (!arePageImages(images, MAX_FAX_PAGES)) return refused('FAX_PAGES_INVALID')
    try {
      const pdf = await htmlToPdf(printHtml(images, 'sheet'))
      log('fax_pages_composed', { pages: images.length })
      return { ok: true, pdfB64: Buffer.from(pdf).toString('base64') }
    } catch (error) {
      warn('fax_compose_failed', { error: shortError(error) })
      return refused('FAX_COMPOSE_FAILED')
    }
  }

  /** The browser doesn't tell whether the person printed or cancelled. */
  async function print(pages: string[]): Promise<FaxAnswer> {
    if (!arePageImages(pages, MAX_PRINT_PAGES)) return refused('FAX_PRINT_INVALID')
    try {
      await showPrintDialog(printHtml(pages, 'plain'))
      // This entry and the ok below mean only that the dialog call didn't throw.
      log('fax_printed', { pages: pages.length })
      return { ok: true }
    } catch (error) {
      warn('fax_print_failed', { error: shortError(error) })
      return refused('FAX_PRINT_FAILED')
    }
  }

  return {
    download: downloadOf(core.open, 'Download fax', 'Fax', 'fax_downloaded'),
    downloadConfirmation: downloadOf(
      core.openConfirmation,
      'Download confirmation',
      'Fax confirmation',
      'fax_confirmation_downloaded',
    ),
    composePdf,
    print,
  }
}
