// Placeholder until the PDF is written; the lead's, replace it whole.
export async function generateLocalPdf(): Promise<void> {
  throw new Error('The PDF is not written yet')
}
