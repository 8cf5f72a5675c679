import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { coreThat } from '../../../../../tests/answering-core.tsx'
import { ProjectPdf } from './project-pdf.tsx'

/** A document whose pages say their numbers. */
function pdfOf(pages: number): string {
  const kids = Array.from({ length: pages }, (_, index) => `${10 + 2 * index} 0 R`)
  const objects = [
    '1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj',
    `2 0 obj <</Type /Pages /Count ${pages} /Kids [${kids.join(' ')}]>> endobj`,
    '3 0 obj <</Type /Font /Subtype /Type1 /BaseFont /Helvetica>> endobj',
    ...kids.flatMap((_, index) => {
      const text = `BT /F 20 Tf 20 20 Td (Sheet ${index + 1}) Tj ET`
      const id = 10 + 2 * index
      return [
        `${id} 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 200 400] /Contents ${id + 1} 0 R /Resources <</Font <</F 3 0 R>>>>>> endobj`,
        `${id + 1} 0 obj <</Length ${text.length}>> stream\n${text}\nendstream endobj`,
      ]
    }),
  ]
  return `%PDF-1.4\n${objects.join('\n')}\ntrailer <</Root 1 0 R>>`
}

const sheet = (number: number, of: number) =>
  page.getByRole('img', { name: `guide.pdf · Page ${number} of ${of}`, exact: true })
const button = (name: string) => page.getByRole('button', { name, exact: true })

let file: string
const core = coreThat(() => new Response(file, { headers: { 'content-type': 'application/pdf' } }))
const open = () => render(<ProjectPdf projectId="p" path="docs/guide.pdf" toolbarHost={null} />, core.options)

test('a PDF is read page by page, and opens anew when it has changed', async () => {
  file = pdfOf(3)
  await open()
  await expect.element(sheet(1, 3)).toBeVisible()
  await expect.element(page.getByText('Sheet 1')).toBeInTheDocument()
  await expect.element(button('Previous PDF page')).toBeDisabled()

  const number = page.getByRole('textbox', { name: 'PDF page number' })
  await number.fill('4')
  await button('Fit width').click()
  await expect.element(number).toHaveValue('1')
  await number.fill('3')
  await button('Zoom in PDF').click()
  await expect.element(sheet(3, 3)).toBeVisible()
  await expect.element(button('Next PDF page')).toBeDisabled()

  file = pdfOf(2)
  void core.filesChanged()
  await expect.element(sheet(1, 2)).toBeVisible()
  await expect.element(button('Fit page')).toHaveAttribute('aria-pressed', 'true')
})

test('a file that is no PDF can be downloaded, and is read once it is one', async () => {
  file = 'Not found'
  await open()
  await expect.element(page.getByRole('alert')).toHaveTextContent('This file could not be read as a PDF.')
  await expect.element(page.getByRole('link', { name: 'Download PDF' })).toHaveAttribute('download', 'guide.pdf')
  file = pdfOf(1)
  await button('Retry preview').click()
  await expect.element(sheet(1, 1)).toBeVisible()
})
