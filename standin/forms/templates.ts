/*
 * Serves the built-in form templates over two read-only routes: a manifest with the descriptive
 * fields, and one template's form and theme specs by file name. Both load the catalogue on
 * request.
 */
import { ok, refuse, type Routes } from '#standin/router.ts'

/** The built-in catalogue, read only when somebody asks. */
const catalogue = async () => (await import('#main/formTemplates/catalogue/standardTemplates.ts')).STANDARD_TEMPLATES

/** The public folder of form templates. */
export const formTemplateRoutes = (): Routes => ({
  'GET /form-templates/manifest.json': async () =>
    ok({
      templates: (await catalogue()).map(({ template_id, template_name, best_for, category, mode, version }) => ({
        template_id,
        template_name,
        best_for,
        category,
        mode,
        version,
      })),
    }),
  'GET /form-templates/:file': async ({ params }) => {
    // The name must be a template's id followed by .json; a bare id gets the 404.
    const entry = (await catalogue()).find(({ template_id }) => `${template_id}.json` === params.file)
    if (!entry) return refuse(404, 'NOT_FOUND')
    const { form_spec, theme_spec, version } = entry
    return ok({ form_spec, theme_spec, version })
  },
})
