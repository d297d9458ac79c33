import { Row } from '../gallery/Row';
import { DolvaLogo, DolvaMark } from './logo';

export default {
  Mark: () => (
    <Row>
      {[16, 22, 40, 120, 400].map((size) => (
        <DolvaMark key={size} size={size} />
      ))}
    </Row>
  ),
  'Mark drawing itself': () => (
    <Row>
      {[16, 22, 40, 120, 240].map((size) => (
        <DolvaMark key={size} size={size} draw loop />
      ))}
    </Row>
  ),
  Logo: () => (
    <Row>
      <DolvaLogo />
      <DolvaLogo layout="stack" markSize={40} />
      <DolvaLogo compact markSize={40} />
    </Row>
  ),
};
