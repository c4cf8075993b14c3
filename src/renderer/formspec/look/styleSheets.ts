// The sheets as strings, for a document of the form's own: their classes would clash with those of the screens.
import booking from './booking.css?inline'
import controls from './controls.css?inline'
import documents from './documents.css?inline'
import form from './form.css?inline'
import page from './page.css?inline'

// `form` comes last, since its rule for hidden parts has to win.
export const baseCss = [controls, documents, booking, form].join('\n')
export const pageCss = page
