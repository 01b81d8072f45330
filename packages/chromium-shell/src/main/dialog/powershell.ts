/** PowerShell takes its input and output for the language's old encoding, unless told otherwise. */
export function readJsonInput(variable: string): string {
  return `$utf8 = New-Object Text.UTF8Encoding $false
[Console]::OutputEncoding = $utf8
$reader = New-Object IO.StreamReader([Console]::OpenStandardInput(), $utf8)
${variable} = $reader.ReadToEnd() | ConvertFrom-Json`;
}
