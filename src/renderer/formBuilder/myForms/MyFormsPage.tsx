/*
 * Shows the builder when the path names a form and the list of forms when it doesn't; the
 * builder's module is imported on first use.
 */
import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'

import { MyFormsList } from './MyFormsList.tsx'

const FormBuilder = onFirstUse(
  () => import('#renderer/formBuilder/page/FormBuilder.tsx'),
  (module) => module.FormBuilder,
)

type MyFormsPageProps = Pick<PageProps<'MyFormsPage'>, 'admin' | 'subPath' | 'onNavigate'>

export function MyFormsPage({ subPath, ...props }: MyFormsPageProps) {
  return subPath ? <FormBuilder formId={subPath} {...props} /> : <MyFormsList {...props} />
}
