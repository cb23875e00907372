/** A PDF file of one page with one line of plain letters. */
export function faxPage(line: string): Buffer {
  // Without brackets and backslashes the line can't end the PDF string early. As only ASCII is
  // left, `text.length` is also the length in bytes.
  const text = `BT /F1 18 Tf 72 760 Td (${line.replace(/[^\w +*]/g, '')}) Tj ET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let file = '%PDF-1.4\n';
  let places = '0000000000 65535 f \n';
  for (const [index, object] of objects.entries()) {
    // The offset is taken before the object is added: the first is 9, the length of the header
    // line.
    places += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  }
  // Entry 0 of the table counts too, so five objects give 6.
  const size = objects.length + 1;
  const end = `xref\n0 ${size}\n${places}trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + end);
}
