/** A page of plain text as a PDF, in the font that every reader has. */
export function pdfPage(title: string, lines: string[]): string {
  const escape = (text: string) => text.replace(/[\\()]/g, '\\$&')
  const text = [
    `/F1 20 Tf 56 770 Td (${escape(title)}) Tj /F1 12 Tf 0 -14 Td`,
    ...lines.map((line) => `0 -18 Td (${escape(line)}) Tj`),
  ]
  const content = `BT ${text.join('\n')} ET`
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ]
  let pdf = '%PDF-1.4\n'
  const places = objects.map((object, index) => {
    const place = pdf.length
    pdf += `${index + 1} 0 obj\n${object}\nendobj\n`
    return place
  })
  const start = pdf.length
  const table = places.map((place) => `${String(place).padStart(10, '0')} 00000 n \n`).join('')
  return `${pdf}xref\n0 6\n0000000000 65535 f \n${table}trailer\n<< /Size 6 /Root 1 0 R >>\nstartxref\n${start}\n%%EOF\n`
}

/** A round foot to glue under a case, as STL. */
export function footModel(radius: number, height: number): string {
  const corners = Array.from({ length: 24 }, (_, index) => {
    const angle = (index * Math.PI) / 12
    return [radius * Math.cos(angle), radius * Math.sin(angle)] as const
  })
  const point = ([x, y]: readonly [number, number], z: number) => `vertex ${x.toFixed(3)} ${y.toFixed(3)} ${z}`
  const facet = (...points: string[]) => `facet normal 0 0 0\nouter loop\n${points.join('\n')}\nendloop\nendfacet`
  const centre = [0, 0] as const
  const facets = corners.flatMap((a, index) => {
    const b = corners[(index + 1) % corners.length] ?? a
    return [
      facet(point(centre, height), point(a, height), point(b, height)),
      facet(point(centre, 0), point(b, 0), point(a, 0)),
      facet(point(a, 0), point(b, 0), point(b, height)),
      facet(point(a, 0), point(b, height), point(a, height)),
    ]
  })
  return `solid foot\n${facets.join('\n')}\nendsolid foot\n`
}
